import type { ListItem } from "./lists/listItem.ts";
import { makeListStore } from "./lists/listStore.ts";
import type { TriggerConfig } from "./triggers/triggerConfig.ts";

/** All that performers write on the score: notes, notes that sound, markers and ink. */
export const annotations = makeListStore<Annotation>("annotation");

export type Annotation = TextNote | TriggerNote | Marker | Stroke;

/** Positions and lengths are world units, from the upper left corner of the score's drawing. */
interface OnView extends ListItem {
  readonly text: string;
  readonly createdAt: number;
  /** The view that it belongs to. */
  readonly anchor?: Anchor;
}

export interface Anchor {
  readonly mode: "scroll" | "page";
  readonly pageId?: string | null;
  /** The nearest element of the drawing with an id, where it was made. */
  readonly elementId?: string | null;
}

export interface NotePlacement {
  readonly space: "score";
  readonly x: number;
  readonly y: number;
  /** Of the label as it was last drawn. */
  readonly width?: number;
  /** For how long the playhead is in it. */
  readonly extent?: number;
}

/** A click in a page of the project, as shares of its width and height. */
export interface PagePlacement {
  readonly space: "pageOverlay";
  readonly xRatio: number;
  readonly yRatio: number;
}

export interface NoteFields extends OnView {
  readonly placement: NotePlacement | PagePlacement;
  readonly style?: { readonly fontSize?: number };
}

export interface TextNote extends NoteFields {
  readonly kind: "text";
  readonly trigger?: null;
}

export interface TriggerNote extends NoteFields {
  readonly kind: "trigger";
  readonly trigger: TriggerConfig;
}

export interface Marker extends OnView {
  readonly kind: "marker";
  readonly placement: { readonly space: "score"; readonly x: number; readonly y: number };
  /** With a line across the score. */
  readonly vertical?: boolean;
  /** "#rrggbb" */
  readonly color?: string;
  readonly fontSize?: number;
  /** From the score's edge to the label. */
  readonly labelY?: number;
  /** The room pauses as the playhead passes. */
  readonly pause?: MarkerPause | null;
}

export interface MarkerPause {
  readonly enabled: boolean;
  /** Seconds */
  readonly dur?: number;
  /** With a countdown on the screens. */
  readonly count?: boolean;
}

export interface Stroke extends OnView {
  readonly kind: "stroke";
  readonly placement: { readonly space: "score" };
  readonly stroke: {
    /** With the pen's pressure, from 0 to 1. */
    readonly points: readonly { readonly x: number; readonly y: number; readonly p: number }[];
    readonly color: string;
    readonly width: number;
    readonly opacity: number;
    /** Drawn between one press on the pen's button and the next. */
    readonly groupId: string;
  };
}
