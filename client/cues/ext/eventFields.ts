import { activeGroups } from "../../animation/labels/groups.ts";
import { pathSelectors as selectors } from "../../animation/labels/pathSelectors.ts";
import { elementNear } from "../../score/elementNear.ts";
import { transport } from "../../state/transport.ts";

/** What an extension's function is told of the event that has called it. */

export function clickFields(event: Event) {
  return { clickEvent: event, target: event.target };
}

export function playFields(playing: boolean) {
  return { playing, playheadX: transport.playheadX };
}

export function customFields(event: Event) {
  return { customEvent: event, detail: detailOf(event) };
}

/** What a function is told when performers have chosen other groups. */
export function selectFields(event: Event) {
  const { selected, selectedSet, groupId, wasActivation, wasDeactivation } = Object(detailOf(event));
  return {
    selected: selected ?? [],
    selectedSet: selectedSet ?? activeGroups,
    all: Object.entries(selectors).map(([uid, { groupId }]) => ({
      uid,
      groupId,
      element: elementNear(null, groupId),
    })),
    selectors,
    groupId,
    wasActivation,
    wasDeactivation,
  };
}

function detailOf(event: Event): unknown {
  return event instanceof CustomEvent ? event.detail : undefined;
}
