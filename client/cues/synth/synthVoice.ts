import { makeListeners } from "../../core/listeners.ts";
import { callOff, runAfter, type Timer } from "../../core/runAfter.ts";
import { onSoundsStopped } from "../../engine/sounds.ts";
import type { CueValue, ParamsOf } from "../../parser/ast.ts";
import { standsStill } from "../../sound/graph/build.ts";
import { onPanic, PANIC_FADE } from "../../sound/panic.ts";
import { commonStart } from "./commonStart.ts";
import { lifetimeOf } from "./lifetime.ts";
import { drawNumber } from "./ranges.ts";
import { StepLine, type StepStart } from "./stepLine.ts";
import { type Step, StepPattern } from "./stepPattern.ts";
import { SynthSound } from "./synthSound.ts";

/** What a voice lives through. "silenced" is the end that a panic brings. */
export type SynthEvent =
  | { readonly state: "start" | "update" | "silenced" }
  | { readonly state: "step"; readonly step: Step }
  | { readonly state: "stop"; readonly release: number };

const events = makeListeners<[voice: SynthVoice, event: SynthEvent]>(
  "[synth] What a voice does is not told:",
);

/** For what shows voices, or tells others of them. */
export const onSynth = events.add;

export interface SynthSetup {
  /** The cue's uid, and more for one of its several voices. */
  readonly uid: string;
  readonly cueUid: string;
  readonly element: Element | null;
  readonly params: ParamsOf<"cueSynth">;
  readonly output: AudioNode;
}

/** Seconds before the end of a voice at which its fade is planned. */
const AHEAD = 0.1;
const USUAL_RELEASE = 0.1;
const SHORTEST_RELEASE = 0.003;
const LONGEST_RELEASE = 15;

/** Voices that sound, also those that fade out and have lost their keys. */
const ringing = new Set<SynthVoice>();

onSoundsStopped((uid, fade) => {
  if (fade === undefined) return;
  for (const voice of ringing) if (voice.isOver && (uid ?? voice.cueUid) === voice.cueUid) voice.stop(fade);
});
onPanic(hushSynths);

export function hushSynths(): void {
  console.log("[synth] PANIC: Stopping all synths");
  for (const voice of ringing) voice.hush(PANIC_FADE);
}

/** A synth cue that sounds, from its start to the end of its fade. */
export class SynthVoice {
  readonly uid: string;
  readonly cueUid: string;
  readonly sound: SynthSound;
  element: Element | null;
  params: ParamsOf<"cueSynth">;
  lifetime: string;
  /** It fades out or is silent, and its key is free. */
  isOver = false;

  private readonly audio: BaseAudioContext;
  private readonly pattern: StepPattern;
  private line: StepLine | null = null;
  /** Steps that the audio engine has and that have not begun. */
  private planned: { readonly step: Step; readonly at: number }[] = [];
  private readonly writtenRelease: number | undefined;
  private endTimers: Timer[] = [];
  /** When its fade will be over, on the audio clock. */
  private silentAt = Number.POSITIVE_INFINITY;

  constructor({ uid, cueUid, element, params, output }: SynthSetup) {
    this.uid = uid;
    this.cueUid = cueUid;
    this.element = element;
    this.params = params;
    this.audio = output.context;
    this.lifetime = lifetimeOf(params, element !== null);
    this.writtenRelease = drawNumber(
      params["rel"] ?? params["release"] ?? params["fadeOut"] ?? params["fadeout"],
    );
    this.pattern = new StepPattern(params);
    this.sound = new SynthSound(this.audio, params);
    this.sound.graph.output.connect(output);
  }

  /**
   * Its steps keep to the instant at which it was due, in ms of the page's clock; left out, that is now. One that has
   * begun for all others `missed` seconds ago joins in where they are.
   */
  start(dueAt: number | null = null, missed = 0): void {
    const moment = commonStart(this.audio, this.sound.soon);
    const soonest = Math.max(moment.at, this.audio.currentTime);
    const due = moment.at - missed - (dueAt === null ? 0 : moment.now - dueAt) / 1000;
    const at = Math.max(soonest, due);
    ringing.add(this);
    this.endInTime(missed);
    if (this.isOver) return;
    this.sound.open(at, missed);
    if (this.pattern.hasSteps) this.beginSteps({ due, at });
    else this.sound.play(null, at);
    // Its pattern may have had nothing to play.
    if (!this.isOver) events.tell(this, { state: "start" });
  }

  /** Takes a cue's new values while it sounds. */
  update(params: ParamsOf<"cueSynth">, element: Element | null): void {
    const { sound, pattern } = this;
    this.params = params;
    this.element = element ?? this.element;
    this.lifetime = String(params["lifetime"] || params["life"] || this.lifetime).toLowerCase();
    sound.change(params);
    pattern.read(params);
    if (!pattern.hasSteps) this.endSteps();
    else if (!this.line) this.beginSteps({ due: sound.soon, at: sound.soon });
    // What was drawn already comes as it was to be, after the change.
    for (const { step, at } of this.planned) if (at > sound.soon) sound.play(step, at);
    this.endInTime();
    events.tell(this, { state: "update" });
  }

  /** Fades out, by its own release when none is given. Its key is free at once. A further stop can only hasten it. */
  stop(release?: CueValue): void {
    const seconds = this.releaseOf(release);
    this.fadeOut(this.sound.soon, seconds);
    this.leave({ state: "stop", release: seconds });
  }

  /** Silences it, echoes and all. Nobody outside is told. */
  hush(seconds: number): void {
    this.fadeOut(this.sound.soon, seconds);
    this.leave({ state: "silenced" });
  }

  private beginSteps(start: StepStart): void {
    const { sound, pattern } = this;
    this.line = new StepLine(this.audio, start, {
      next: () => pattern.next(),
      plan: (step, at) => {
        this.planned = [...this.planned.filter((known) => known.at > sound.soon), { step, at }];
        sound.play(step, at);
      },
      begun: (step) => events.tell(this, { state: "step", step }),
      ended: () => this.stop(),
    });
    if (this.isOver) this.endSteps();
  }

  private endSteps(): void {
    this.line?.stop();
    this.line = null;
    this.planned = [];
  }

  /** A voice without steps lasts as long as its `dur:` says; for all, `stopAfter:` has the last word. */
  private endInTime(missed = 0): void {
    const { stopAfter, stop, lifeDur, dur } = this.params;
    for (const timer of this.endTimers) callOff(timer);
    this.endTimers = [];
    if (this.silentAt < Number.POSITIVE_INFINITY && !this.isOver) this.fadeIn();
    const seconds =
      drawNumber(stopAfter ?? stop ?? lifeDur ?? (this.pattern.hasSteps ? undefined : dur)) ?? 0;
    if (seconds <= 0 || this.isOver) return;
    const left = seconds - missed;
    if (left <= 0) {
      this.stop();
      return;
    }
    const end = this.sound.soon + left;
    this.endTimers = [
      runAfter((left - AHEAD) * 1000, () => {
        this.fadeOut(Math.max(this.sound.soon, end), this.releaseOf(undefined));
      }),
      runAfter(left * 1000, () => this.stop()),
    ];
  }

  private releaseOf(given: CueValue | undefined): number {
    const own = this.writtenRelease || this.sound.envelope.release;
    const seconds = (given === undefined ? own : drawNumber(given)) || USUAL_RELEASE;
    return Math.min(LONGEST_RELEASE, Math.max(SHORTEST_RELEASE, seconds));
  }

  private fadeOut(at: number, seconds: number): void {
    if (at + seconds >= this.silentAt) return;
    this.silentAt = at + seconds;
    this.sound.graph.fade.to(0, at, seconds);
  }

  /** Takes back a fade that was planned already, since an update has come. */
  private fadeIn(): void {
    this.silentAt = Number.POSITIVE_INFINITY;
    this.sound.graph.fade.to(1, this.sound.soon, AHEAD);
  }

  private leave(event: SynthEvent): void {
    const wait = standsStill(this.audio) ? 0 : this.silentAt - this.audio.currentTime;
    setTimeout(() => this.disconnect(), (wait + AHEAD) * 1000);
    if (this.isOver) return;
    this.isOver = true;
    this.endSteps();
    for (const timer of this.endTimers) callOff(timer);
    this.sound.letGo();
    events.tell(this, event);
  }

  private disconnect(): void {
    this.sound.disconnect();
    ringing.delete(this);
  }
}
