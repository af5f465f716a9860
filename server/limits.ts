/**
 * How much guests may bring. Whoever is in the network can send this server anything, and whatever it keeps, repeats to
 * newcomers, passes on or writes down is weighed, in bytes. No rehearsal comes near any of these limits. Who goes beyond
 * one is told so, and nobody else notices. How long a single name or colour may be stands in `common/messageShapes.ts`.
 */

const KILOBYTE = 1024;
const MEGABYTE = 1024 * KILOBYTE;

/** What comes by a request. */
export const REQUESTED = {
  /** What asks for something to be done. */
  most: 100 * KILOBYTE,
  /** A whole list of notes or sounds. */
  list: 100 * MEGABYTE,
  /** A film or a sound. Files go to the disk as they come. */
  file: 2 * 1024 * MEGABYTE,
  /** An upload leaves so much of the disk free, or nobody could save any more. */
  diskLeft: 256 * MEGABYTE,
};

/** All requests and messages together that are just arriving, but for files. */
export const UNDER_WAY = 256 * MEGABYTE;

/** Files that are sent from memory, each once for all who ask. Beyond that, they come from the disk piece by piece. */
export const SENT = 128 * MEGABYTE;

/** Of what performers have added, the texts in memory. Beyond that, projects that were not used for the longest are let go. */
export const HELD = 128 * MEGABYTE;

/** What may wait for one page before it gets more. One that reads none of what it asks for would fill the memory. */
export const WAITING = 16 * MEGABYTE;

/** What is read and written at once while the room's clock waits, such as a project's presets or three minutes of ink. */
export const IN_ONE_GO = {
  bytes: 2 * MEGABYTE,
  /** Lists and objects in it. Each takes as long to read as a hundred letters. */
  parts: 100_000,
};

/** Pages of one device that are in the room at a time. It may be a proxy in front of a whole audience. */
export const PAGES = 300;

/** What pages say to the room. */
export const SAID = {
  /** One message. No cue is as long, and no packet of OSC. */
  message: 64 * KILOBYTE,
  /** One that speaks of all pads, animations or cues of a score. */
  ofWholeScore: 512 * KILOBYTE,
  /** Of one device, a second: all the others have to take it in, on a hall's network. A leader says up to half of it. */
  perSecond: 512 * KILOBYTE,
  /** What a guest may send at once after a silence, as when a line comes back. */
  atOnce: 4 * MEGABYTE,
  /** What outside software may send at once, as when it says where its knobs stand: pages need a moment for each. */
  atOnceFromOutside: 2 * MEGABYTE,
  /** What a message costs beside its text: it is sent to everybody by itself. */
  eachMessage: 300,
};

/** What the room remembers of one kind, such as where pads stand. All who join get it, in time for the next cue. */
export const REMEMBERED = MEGABYTE;

/** What a project keeps of one kind of thing that performers add. */
export const ADDED = {
  /** Notes and ink, or sounds. A rehearsal leaves nine megabytes. */
  list: 64 * MEGABYTE,
  /** What an item of a list counts for beside its text, since every page shows it. */
  eachItem: KILOBYTE,
  /** Changes that arrive together and are told one by one. Of more, pages read the whole list. */
  toldAlone: 300,
  /** Items that pages are told to be safe in one word. */
  toldSafe: 5000,
  /** The list that a page is sent on its line, where all else waits behind it. It fetches a longer one while it plays. */
  onLine: 256 * KILOBYTE,
};

/** Drawings. A score of half a million shapes has 50 megabytes. */
export const DRAWING = {
  /** A score, of which the server keeps versions. */
  largest: 256 * MEGABYTE,
  /** What it can change. */
  changed: 64 * MEGABYTE,
  /** Up to here, one is changed within a second. */
  quick: 8 * MEGABYTE,
  /** What the process that changes one may take. */
  memory: 512 * MEGABYTE,
};

/** What a process that reads sound files may take. */
export const SOUND_MEMORY = 256 * MEGABYTE;
