import { tellSwitched } from "../../ui/switches.ts";

/** Whether the live console is open. It is loaded with its first opening. */
let isOpen = false;

export const isConsoleOpen = (): boolean => isOpen;

export function tellConsoleOpen(isNowOpen: boolean): void {
  isOpen = isNowOpen;
  tellSwitched();
}
