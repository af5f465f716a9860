import type { Scope } from "../../core/scope.ts";
import { scopeOf } from "../../state/cueScope.ts";
import { fadeIn } from "./fades.ts";
import { keepInPlace } from "./followElements.ts";
import { suitGround } from "./ground.ts";
import { ownText } from "./knownTexts.ts";
import { loadContent } from "./loadContent.ts";
import type { TextItem } from "./splitContent.ts";
import { createScrollContainer, createTickerContainer, placeOverSelf } from "./textBoxes.ts";
import { createTextOverlay, layOverAll, positionOverlay } from "./textOverlay.ts";
import { parseTextParams, type TextCueParams } from "./textParams.ts";

const BOX_FADE_MS = 300;

const previews = new Map<Element, Scope>();

/** Lets a shape's cue that holds be seen before it starts. */
export async function showPreview(uid: string, element: Element): Promise<void> {
  const own = ownText(uid, element);
  if (!own) return;
  const params = parseTextParams(own.cue, element, uid);
  const { mode, hold, fade } = params;
  if (!hold || !mode) return;
  removePreview(element);
  const scope = scopeOf(element).child();
  previews.set(element, scope);
  const items = await loadContent(params);
  // It may have started meanwhile, or gone.
  if (scope.signal.aborted || items.length === 0) return;
  const overlay = buildPreview({ ...params, uid: `${uid}_preview`, bg: "" }, element, items);
  overlay.dataset["preview"] = "true";
  scope.add(() => overlay.remove());
  layOverAll(overlay, element);
  suitGround(overlay);
  keepInPlace(overlay, params, element, scope);
  fadeIn(overlay, mode === "scroll" || mode === "ticker" ? BOX_FADE_MS : fade);
}

export function removePreview(element: Element): void {
  previews.get(element)?.dispose();
  previews.delete(element);
}

function buildPreview(params: TextCueParams, element: Element, items: readonly TextItem[]): HTMLElement {
  const place = placeOverSelf(params, element);
  switch (params.mode) {
    case "ticker":
      return createTickerContainer(items, params, place).container;
    case "scroll": {
      const { container, inner } = createScrollContainer(items.slice(0, 3), params, place);
      inner.style.paddingTop = "0";
      return container;
    }
    default: {
      const overlay = createTextOverlay(items[0]!.text, params);
      positionOverlay(overlay, params, element);
      return overlay;
    }
  }
}
