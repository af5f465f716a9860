import { within01 } from "../../../common/within01.ts";
import { makeListeners } from "../../core/listeners.ts";
import type { CueValue, PatternValue } from "../../parser/ast.ts";
import { ensureAudioExtension } from "../buffers/audioExtension.ts";
import { openSound } from "../buffers/audioFiles.ts";
import { prepareSound, type Sound } from "../buffers/sounds.ts";
import { Tape } from "../buffers/tape.ts";
import { fadeTo, SILENCE, standsStill } from "../graph/build.ts";
import {
  rampTo,
  unwireEffectsChain,
  updateEffects,
  type VoiceEffectsChain,
  wireEffectsChain,
} from "../graph/voiceEffects.ts";
import { type AudioRequest, panIn, playsIn } from "./audioRequest.ts";
import { resolveFade } from "./fades.ts";
import { Pace } from "./pace.ts";
import type { PlayPlan } from "./play.ts";
import { PlayLine } from "./playLine.ts";
import { joinIn, placeIn, type Segment, segmentOf } from "./segment.ts";
import { nextSpeedPatternValue, numberIn, type Steps, speedIn, stepsOf } from "./steps.ts";
import { dismiss, type RingingVoice, ringingVoices } from "./voices.ts";

/** What a voice plays, and how. Each of its plays reads it anew. */
export interface AudioVoiceLive {
  amp: number;
  /** Negative to play backwards. */
  speed: number;
  speedPattern: PatternValue | null;
  /** Voices of the same key step through their pattern of speeds together. */
  readonly speedKey: string;
  pan: number | null;
  /** Seconds. */
  fadeIn: number;
  fadeOut: number;
  buf: Sound;
  filename: string;
  /** How often it is played, counted from the last change on. */
  loop: number;
  /** Seconds of the file, as those below. */
  in: number;
  inGen: Steps;
  /** 0 for the file's end. */
  out: number;
  /** 0 when `out` counts. */
  seg: number;
  segGen: Steps;
}

/** Who asked for a voice, and for what. */
export interface VoiceOrder {
  /** What all voices of the cue have in common; a voice's own `uid` may be longer. */
  readonly uid: string;
  readonly element: Element | null;
  readonly request: AudioRequest;
  /** A performer's hand fired it here. */
  readonly isByHand?: boolean;
  /** Seconds since it has begun for all others. */
  readonly missed?: number;
  /** When it has begun for all, in ms of the page's clock; null for what only this page plays. */
  readonly metAt?: number | null;
}

export interface VoiceSetup {
  readonly uid: string;
  readonly order: VoiceOrder;
  readonly live: AudioVoiceLive;
  /** Where it plays into. */
  readonly output: AudioNode;
}

export interface VoicePlace {
  /** What its play goes through. */
  readonly segment: Segment;
  /** From the beginning of the file. */
  readonly seconds: number;
  /** The file's sound. A voice that has been given another one plays this to its end. */
  readonly sound: Sound;
}

const begun = makeListeners<[voice: AudioVoice]>("[audio] A voice is not shown:");
const changed = makeListeners<[voice: AudioVoice]>("[audio] A change of a voice is not shown:");

const over = makeListeners<[voice: AudioVoice]>("[audio] A voice is shown although it is over:");

/** Called as a voice begins to sound, for what shows it. */
export const onVoiceBegun = begun.add;

/** Called when a voice has paused or gone on, or has taken new values or another file. */
export const onVoiceChanged = changed.add;

/** Called when a voice has played to its end, or begins to fade out. */
export const onVoiceOver = over.add;

/** Seconds in which the shortest stop fades, so that it does not click. */
const SHORTEST_FADE = 0.01;
/** Seconds that the audio engine needs to begin a sound at its very moment. */
const JOINING = 0.02;
/** Seconds that the nodes of a silent voice are kept at least. */
const SHORTEST_TAIL = 0.05;
/** Seconds that a change of a sounding voice takes. */
const CHANGE = 0.05;

/** A file that sounds: its plays one after the other, their level, their place and their effects. */
export class AudioVoice implements RingingVoice {
  readonly uid: string;
  readonly filename: string;
  readonly gainNode: GainNode;
  panNode: StereoPannerNode | null = null;
  readonly effectsChain: VoiceEffectsChain;
  readonly _live: AudioVoiceLive;
  readonly order: VoiceOrder;
  isOver = false;

  /** When its fade will be over, on the audio clock. */
  private silentAt = Number.POSITIVE_INFINITY;
  /** The file that it is to play next, while that loads. */
  private wantedFile = "";
  private readonly line: PlayLine;
  /** Gone once a hand has paused it. */
  private pace: Pace | undefined;
  /** Plays that are still to be lined up. */
  private left: number;
  /** Where it stands while it is paused, in seconds of the file from the beginning of its play on. */
  private held: { readonly segment: Segment; readonly covered: number } | null = null;

  constructor({ uid, order, live, output }: VoiceSetup) {
    const { context } = output;
    this.uid = uid;
    this.filename = live.filename;
    this.order = order;
    this._live = live;
    this.left = live.loop;
    this.gainNode = new GainNode(context, { gain: Math.max(SILENCE, live.amp) });
    this.effectsChain = wireEffectsChain(context, order.request);
    this.effectsChain.output.connect(output);
    this.gainNode.connect(this.effectsChain.input);
    if (live.pan !== null) this.panTo(live.pan);
    this.line = new PlayLine({
      output: this.gainNode,
      next: () => this.nextPlay(),
      ended: () => this.end(),
    });
    ringingVoices.add(this);
  }

  /** `missed` is how many seconds ago it should have begun: it joins in there, unless it would be over by now. */
  start(missed = 0): void {
    const { segment } = this;
    const { metAt } = this.order;
    const startsAt = this.now + (missed > 0 ? JOINING : 0);
    // A short sound that begins has no time to come apart from the others.
    if (typeof metAt === "number" && (missed > 0 || this._live.buf instanceof Tape))
      this.pace = new Pace(metAt);
    const passed = this.pace?.join(startsAt, missed) ?? missed;
    const { plays, covered } = joinIn(segment, this._live.speed, passed);
    if (plays >= this.left) {
      this.end();
      return;
    }
    this.left -= plays + 1;
    const fadeIn = Math.max(0, this._live.fadeIn - missed);
    this.line.begin(this.plan(segment, { fadeIn, covered }), startsAt);
    begun.tell(this);
  }

  /** Where in its file it is heard now. Its picture asks with each frame. */
  get place(): VoicePlace | null {
    const play = this.line.at(this.now);
    const { segment, covered } = this.held ?? {
      segment: play?.plan.segment,
      covered: play?.coveredAt(this.now) ?? 0,
    };
    if (!segment || this.isOver) return null;
    const { speed, sound } = play?.plan ?? { speed: this._live.speed, sound: this._live.buf };
    return { segment, seconds: placeIn(segment, speed, covered), sound };
  }

  /** Moves a paused voice to another place, in seconds of the file, within the part that it plays. */
  seek(seconds: number): void {
    if (!this.held) return;
    const { segment } = this;
    const place = Math.min(segment.end, Math.max(segment.start, seconds));
    this.held = { segment, covered: this._live.speed < 0 ? segment.end - place : place - segment.start };
  }

  isPaused(): boolean {
    return this.held !== null;
  }

  /** Answers false when there is nothing to pause. */
  pause(): boolean {
    const play = this.line.at(this.now);
    if (this.isOver || !play) return false;
    this.left += this.line.recall();
    this.held = { segment: play.plan.segment, covered: play.coveredAt(this.now) };
    this.pace = undefined;
    this.line.cut();
    changed.tell(this);
    return true;
  }

  /** Plays on from where it stands. Answers false when it was not paused. */
  resume(): boolean {
    if (!this.held) return false;
    const { segment, covered } = this.held;
    this.held = null;
    this.line.begin(this.plan(segment, { covered }));
    changed.tell(this);
    return true;
  }

  /** Fades out, by its own fade when none is given. Its key is free at once. A further stop can only hasten it. */
  stop(fade?: CueValue): void {
    const seconds = fade === undefined ? this._live.fadeOut : resolveFade(fade, this.playTime);
    const end = this.now + Math.max(SHORTEST_FADE, Number.isFinite(seconds) ? seconds : 0);
    if (end >= this.silentAt) return;
    this.silentAt = end;
    fadeTo(this.gainNode.gain, 0, this.now, end);
    this.left = 0;
    const isHeard = this.line.stopAt(end);
    this.leave();
    if (standsStill(this.gainNode.context)) this.disconnect();
    else if (!isHeard) this.ringOut();
  }

  hush(seconds: number): void {
    rampTo(this.effectsChain.output.gain, 0, this.now, seconds);
    setTimeout(() => this.disconnect(), seconds * 1000);
    this.leave();
  }

  /** Takes new values while it sounds. Those that a play begins with count from its next one on. */
  update(values: AudioRequest): void {
    const live = this._live;
    const { amp, loop, out, seg, fadeIn, fadeOut, src } = values;
    const speed = values.speed ?? values.pitch;
    const pan = panIn(values.pan);
    this.left += this.line.recall();
    if (amp !== undefined) {
      live.amp = within01(numberIn(amp) ?? 0);
      fadeTo(this.gainNode.gain, live.amp, this.now, this.now + CHANGE);
    }
    if (pan !== null) this.panTo(pan);
    updateEffects(this.effectsChain, values, CHANGE);
    if (speed !== undefined) this.setSpeed(speedIn(speed));
    if (fadeIn !== undefined) live.fadeIn = resolveFade(fadeIn, this.playTime);
    if (fadeOut !== undefined) live.fadeOut = resolveFade(fadeOut, this.playTime);
    if (loop !== undefined) {
      live.loop = playsIn(loop);
      // The play that sounds is the first of them.
      this.left = live.loop - 1;
    }
    if (values.in !== undefined) {
      live.inGen = stepsOf(values.in);
      live.in = live.inGen.first;
    }
    if (out !== undefined) live.out = Math.max(0, numberIn(out) ?? 0);
    if (seg !== undefined) {
      live.segGen = stepsOf(seg);
      live.seg = live.segGen.first;
    }
    void this.prepareNext(live.buf);
    if (src !== undefined) void this.changeFile(ensureAudioExtension(String(src)));
    if (!this.held) this.line.lineUp();
    changed.tell(this);
  }

  private get now(): number {
    return this.gainNode.context.currentTime;
  }

  /** What a play goes through that begins now. */
  private get segment(): Segment {
    return segmentOf(this._live.buf.duration, this._live);
  }

  /** Seconds that the file takes, from `in` to `out`. */
  private get playTime(): number {
    const { start, end } = segmentOf(this._live.buf.duration, { ...this._live, seg: 0 });
    return (end - start) / Math.abs(this._live.speed);
  }

  private nextPlay(): PlayPlan | null {
    if (this.left <= 0) return null;
    this.left--;
    const live = this._live;
    live.in = live.inGen.next() ?? live.in;
    live.seg = live.segGen.next() || live.seg;
    if (live.speedPattern) live.speed = nextSpeedPatternValue(live.speedKey, live.speedPattern);
    // Only grains fade each on their own.
    return this.plan(this.segment, { fadeIn: live.seg > 0 ? live.fadeIn : 0 });
  }

  private plan(segment: Segment, { fadeIn = 0, covered = 0 }): PlayPlan {
    const { buf, speed, seg, fadeOut, amp } = this._live;
    const time = (segment.end - segment.start - covered) / Math.abs(speed);
    const isFaded = this.left <= 0 || seg > 0;
    return {
      sound: buf,
      segment,
      speed,
      covered,
      amp,
      fadeIn: Math.min(fadeIn, time),
      pace: this.pace,
      fadeOut: isFaded ? Math.min(fadeOut, time) : 0,
    };
  }

  /** A play keeps its direction to its end. */
  private setSpeed(speed: number): void {
    const isTurned = speed < 0 !== this._live.speed < 0;
    this._live.speed = speed;
    if (!isTurned) this.line.at(this.now)?.setRate(Math.abs(speed), this.now);
    else if (this.held) {
      const { segment, covered } = this.held;
      this.held = { segment, covered: segment.end - segment.start - covered };
    }
  }

  /** The next play begins at once. */
  private prepareNext(sound: Sound): Promise<void> | undefined {
    const { speed } = this._live;
    return prepareSound(sound, placeIn(segmentOf(sound.duration, this._live), speed, 0), speed < 0);
  }

  private async changeFile(filename: string): Promise<void> {
    this.wantedFile = filename;
    if (filename === this._live.filename) return;
    try {
      const buf = await openSound(filename);
      await this.prepareNext(buf);
      if (this.wantedFile !== filename) return;
      Object.assign(this._live, { buf, filename });
      changed.tell(this);
      console.log(`[audio] File queued for next loop: ${filename}`);
    } catch (error) {
      console.warn("[audio] File change failed:", error);
    }
  }

  private panTo(pan: number): void {
    this._live.pan = pan;
    if (this.panNode) {
      rampTo(this.panNode.pan, pan, this.now, CHANGE);
      return;
    }
    this.panNode = new StereoPannerNode(this.gainNode.context, { pan });
    this.gainNode.disconnect();
    this.gainNode.connect(this.panNode).connect(this.effectsChain.input);
  }

  /** All is played, or its fade is over. */
  private end(): void {
    this.silentAt = 0;
    this.leave();
    this.ringOut();
  }

  private leave(): void {
    if (this.isOver) return;
    this.isOver = true;
    this.held = null;
    dismiss(this);
    over.tell(this);
  }

  private ringOut(): void {
    setTimeout(() => this.disconnect(), Math.max(SHORTEST_TAIL, this.effectsChain.tail) * 1000);
  }

  private disconnect(): void {
    this.line.cut();
    this.gainNode.disconnect();
    this.panNode?.disconnect();
    unwireEffectsChain(this.effectsChain);
    ringingVoices.delete(this);
  }
}
