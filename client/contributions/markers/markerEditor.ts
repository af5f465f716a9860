import { takeKeys } from "../../state/modes.ts";
import { createColorPicker } from "../../ui/colorPicker.ts";
import { DEFAULT_MARKER_COLOR, darkenColor, keepColorInDark } from "../../ui/colors.ts";
import type { PointerPlace } from "../../ui/drag.ts";
import { element } from "../../ui/element.ts";
import { openPanel } from "../../ui/panel.ts";
import { annotations, type Marker } from "../annotations.ts";
import { dialogButton } from "../editors/dialogButton.ts";
import { checkField, numberField, showWhile, sliderField, textField } from "../editors/fields.ts";

/** The popup stands beside the hand, in px. */
const BESIDE = 10;

export function openMarkerEditor(marker: Marker, { clientX, clientY }: PointerPlace): void {
  const { id, pause } = marker;
  const put = annotations.writer();
  const name = textField("Name", marker.text, "Marker label…");
  const line = checkField("Show vertical line", marker.vertical ?? false, "marker-vertical-chk");
  const shared = checkField("Share with all clients", marker.scope === "shared", "marker-shared-chk");
  const size = sliderField(
    "Size",
    { id: "marker-fontsize-input", min: 10, max: 32, step: 1, unit: "px" },
    marker.fontSize || 14,
  );
  const pauses = checkField("Pause on crossing", pause?.enabled ?? false, "marker-pause-chk");
  const duration = numberField("Duration (s)", { min: 0.5, max: 300, step: 0.5 }, pause?.dur ?? 5, 5);
  duration.control.id = "marker-pause-dur";
  const count = checkField("Show countdown", pause?.count !== false, "marker-countdown-chk");
  const color = createColorPicker({ currentColor: marker.color ?? DEFAULT_MARKER_COLOR, onChange: tint });
  const reach = "When enabled, this marker will appear on all connected clients' scores";
  shared.row.firstElementChild?.append(" ", element("span", { title: reach }, "ℹ"));
  showWhile(pauses.read, pauses.control, duration.row, count.row);

  function save(): void {
    const now = annotations.get(id);
    put(id, {
      // Where somebody has moved it meanwhile, there it stays. Where somebody has deleted it, it comes back.
      ...(now?.kind === "marker" ? now : marker),
      text: name.read() || "Marker",
      vertical: line.read(),
      scope: shared.read() ? "shared" : "local",
      color: color.getColor(),
      fontSize: size.read(),
      pause: pauses.read() ? { enabled: true, dur: duration.read(), count: count.read() } : null,
    });
    editor.close();
  }

  const editor = openPanel(
    {
      id: "vlm-marker-editor-active",
      heading: "Edit Marker",
      class: "vlm-popup vlm-marker-editor",
      headClass: "vlm-anno-editor-header",
      place: { x: clientX + BESIDE, y: clientY + BESIDE },
      onClose: takeKeys(),
    },
    element(
      "div",
      { class: "editor-body" },
      ...[name, line, shared, size, pauses, duration, count].map(({ row }) => row),
      color.picker,
    ),
    element(
      "div",
      { class: "vlm-dialog-actions" },
      dialogButton("Cancel", "ghost", () => editor.close()),
      dialogButton("Delete", "danger", () => {
        put(id, null);
        editor.close();
      }),
      dialogButton("Save", "primary", save),
    ),
  );

  function tint(hex: string): void {
    editor.panel.style.setProperty("--marker-editor-color", hex);
    editor.panel.style.setProperty("--marker-editor-color-dark", darkenColor(hex, 0.15));
    keepColorInDark(editor.panel, hex);
  }

  tint(color.getColor());
  name.control.addEventListener("keydown", (event) => {
    if (!(event instanceof KeyboardEvent) || !["Enter", "Escape"].includes(event.key)) return;
    event.preventDefault();
    if (event.key === "Enter") save();
    else editor.close();
  });
  name.control.focus();
  if (name.control instanceof HTMLInputElement) name.control.select();
}
