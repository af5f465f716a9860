import { element } from "../../ui/element.ts";

export interface InputButtons {
  readonly row: HTMLElement;
  /** Channels of the input, from 0 and in their order; at least one. */
  chosen(): readonly number[];
  /** The input has so many channels: choices beyond them go. */
  offer(count: number): void;
}

/** A button for each channel of the input. */
export function makeInputButtons(onChange: () => void): InputButtons {
  const row = element("div", { class: "input-buttons", role: "group" });
  let chosen: readonly number[] = [0];

  const show = () => {
    for (const [channel, button] of [...row.children].entries()) {
      button.setAttribute("aria-pressed", String(chosen.includes(channel)));
      button.classList.toggle("active", chosen.includes(channel));
    }
  };
  const toggle = (channel: number) => {
    const others = chosen.filter((other) => other !== channel);
    if (others.length === 0) return;
    chosen = others.length < chosen.length ? others : [...chosen, channel].sort((one, other) => one - other);
    show();
    onChange();
  };
  const offer = (count: number) => {
    chosen = chosen.filter((channel) => channel < count);
    if (chosen.length === 0) chosen = [0];
    row.replaceChildren(
      ...Array.from({ length: count }, (_, channel) => {
        const button = element("button", { type: "button", class: "button" }, String(channel + 1));
        button.addEventListener("click", () => toggle(channel));
        return button;
      }),
    );
    show();
  };
  offer(1);
  return { row, chosen: () => chosen, offer };
}
