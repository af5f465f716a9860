import { onProject } from "../state/projectLife.ts";
import { forget, type SignalMeta, set } from "./paramBus.ts";

/** The least time between two accepted calls of one publisher, in ms. It also ends circles of followers. */
export const PUBLISH_THROTTLE_MS = 16;

const RESTORED: SignalMeta = { isRestored: true };
/** Whether a source is being put back: what follows it then goes back with it. */
let isRestoring = false;

interface Publisher {
  /** Milliseconds of the page's monotonic clock. */
  lastAccepted: number;
  readonly channels: Map<string, Channel>;
}

/** Made once for each channel: hundreds of movers write every frame, and a write should leave no garbage. */
interface Channel {
  readonly path: string;
  readonly meta: { sourceType: string; uid: string; channel: string; timestamp: number };
}

const publishers = new Map<string, Map<string, Publisher>>();
onProject("another", () => publishers.clear());

/**
 * Writes the finite numbers among the channels onto the signal bus, each under "uid.channel". A call within
 * 16 ms of the last accepted one of the same kind and uid is dropped whole.
 */
export function publishSignal(
  sourceType: string,
  uid: string,
  channels: Readonly<Record<string, unknown>>,
  meta?: SignalMeta,
): void {
  const now = performance.now();
  const publisher = publisherOf(sourceType, uid);
  if (now - publisher.lastAccepted < PUBLISH_THROTTLE_MS) return;
  publisher.lastAccepted = now;
  write(publisher, sourceType, uid, channels, now, isRestoring ? { ...meta, ...RESTORED } : meta);
}

/**
 * Publishes what a timer says of a source that is still there. The least time between two calls does not count from it: the
 * source may say its last place right after it.
 */
export function publishBetween(
  sourceType: string,
  uid: string,
  channels: Readonly<Record<string, unknown>>,
): void {
  const publisher = publishers.get(sourceType)?.get(uid);
  if (publisher) write(publisher, sourceType, uid, channels, performance.now());
}

/**
 * Says where a source stands that was put back into its place, as on a latecomer's page or after a reload. All
 * parameters follow, but nothing has happened: the value is where thresholds begin to count from.
 */
export function restoreSignal(
  sourceType: string,
  uid: string,
  channels: Readonly<Record<string, unknown>>,
): void {
  const isFollower = isRestoring;
  isRestoring = true;
  write(publisherOf(sourceType, uid), sourceType, uid, channels, performance.now(), RESTORED);
  isRestoring = isFollower;
}

/** Takes back the signals of a source that has gone, or is as if it had never begun. */
export function forgetSource(sourceType: string, uid: string): void {
  const ofKind = publishers.get(sourceType);
  for (const { path } of ofKind?.get(uid)?.channels.values() ?? []) forget(path);
  ofKind?.delete(uid);
}

/** Forgets the sources of every type that have borne this name. */
export function forgetSources(uid: string): void {
  for (const sourceType of publishers.keys()) forgetSource(sourceType, uid);
}

function write(
  publisher: Publisher,
  sourceType: string,
  uid: string,
  channels: Readonly<Record<string, unknown>>,
  now: number,
  meta?: SignalMeta,
): void {
  for (const name in channels) {
    const value = channels[name];
    if (!Number.isFinite(value)) continue;
    const channel = publisher.channels.get(name) ?? addChannel(publisher, sourceType, uid, name);
    channel.meta.timestamp = now;
    set(channel.path, value, meta ? { ...meta, ...channel.meta } : channel.meta);
  }
}

function publisherOf(sourceType: string, uid: string): Publisher {
  const known = publishers.get(sourceType)?.get(uid);
  if (known) return known;
  const publisher: Publisher = { lastAccepted: 0, channels: new Map() };
  const ofKind = publishers.get(sourceType) ?? new Map<string, Publisher>();
  publishers.set(sourceType, ofKind.set(uid, publisher));
  return publisher;
}

function addChannel(publisher: Publisher, sourceType: string, uid: string, name: string): Channel {
  const channel: Channel = {
    path: `${uid}.${name}`,
    meta: { sourceType, uid, channel: name, timestamp: 0 },
  };
  publisher.channels.set(name, channel);
  return channel;
}
