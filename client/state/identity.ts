import { publishFields } from "../core/pageGlobals.ts";

/** A client as the room lists it. */
export interface RoomClient {
  readonly name: string;
  readonly color: string;
  readonly leader?: boolean;
  readonly oscSource?: boolean;
  readonly oscOutput?: boolean;
}

export interface IdentityState {
  localClientName: string | undefined;
  /** "#rrggbb", unset until settled. */
  localClientColor: string | undefined;
  /** Everybody in the room, this client included. */
  clients: readonly RoomClient[];
  /** The project's role names. */
  savedClientNames: readonly string[];
}

export const identity: IdentityState = {
  localClientName: undefined,
  localClientColor: undefined,
  clients: [],
  savedClientNames: [],
};

publishFields(identity, ...(Object.keys(identity) as (keyof IdentityState)[]));
