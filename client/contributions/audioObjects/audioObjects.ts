import type { ListItem } from "../lists/listItem.ts";
import { makeListStore } from "../lists/listStore.ts";
import { ulidLike } from "../lists/ownAuthor.ts";
import type { TriggerConfig } from "../triggers/triggerConfig.ts";

/** The sounds that performers have placed on the score by hand. */
export const audioObjects = makeListStore<AudioObject>("audio_object");

export interface AudioObject extends ListItem {
  readonly kind: "audioObject";
  readonly createdAt: number;
  /** The names of those who play it; none is everybody, and "__muted__" is nobody. */
  readonly playbackClients?: readonly string[];
  readonly placement: ObjectPlacement;
  readonly anchor?: { readonly mode: "scroll" | "page"; readonly pageId?: string | null };
  readonly trigger: TriggerConfig;
  readonly waveform?: ObjectLook;
}

/** World units, from the upper left corner of the score's drawing. */
export interface ObjectPlacement {
  readonly space: "score";
  readonly x: number;
  readonly y: number;
  /** For how long the playhead is in it: 400. */
  readonly extent?: number;
}

export type DisplayMode =
  /** A waveform as long as the object's extent. */
  | "waveform"
  /** A short waveform, and a line as long as its extent. */
  | "waveform-line"
  /** A name and its extent. */
  | "handle"
  /** Seen in the edit mode alone. */
  | "hidden";

export interface ObjectLook {
  readonly displayMode?: DisplayMode;
  /** Older files say by this whether there is a waveform. */
  readonly show?: boolean;
  /** World units: 120 high, and 100 wide before a line. */
  readonly height?: number;
  readonly waveformWidth?: number;
  readonly fontSize?: number;
  /** How a handle shows its extent: "line". */
  readonly extentStyle?: "box" | "line";
}

export const audioObjectId = (): string => ulidLike("aud");
