import { tellSwitched } from "../../ui/switches.ts";

/** The console itself comes with its first opening. */
let isOpen = false;

export const isConsoleOpen = (): boolean => isOpen;

export function tellConsoleOpen(isNowOpen: boolean): void {
  isOpen = isNowOpen;
  tellSwitched();
}
