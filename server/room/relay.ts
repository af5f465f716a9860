import type { MessageFields, MessageType } from "../../common/messages.ts";
import type { OutsideVoice } from "./outside/outside.ts";
import { chooseEar } from "./people/chooseEar.ts";
import type { AnyArrival, Arrival, Company, Member } from "./people/company.ts";
import type { Presence } from "./people/presence.ts";
import type { ConsoleBuffers } from "./shared/consoleBuffers.ts";
import type { Latecomers } from "./shared/latecomers.ts";
import type { SharedDrags } from "./shared/sharedDrags.ts";
import type { SharedItems } from "./shared/sharedItems.ts";
import type { SharedNotationCues } from "./shared/sharedNotationCues.ts";
import type { SharedPages } from "./shared/sharedPages.ts";
import type { Timers } from "./shared/timers.ts";
import type { OpenScore } from "./transport/openScore.ts";
import type { SharedTransport } from "./transport/sharedTransport.ts";

export type Relay = { readonly [T in MessageType]: (arrival: Arrival<T>) => void | Promise<void> };

export interface RoomParts {
  readonly company: Company;
  readonly transport: SharedTransport;
  readonly score: OpenScore;
  readonly presence: Presence;
  readonly latecomers: Latecomers;
  readonly timers: Timers;
  readonly buffers: ConsoleBuffers;
  readonly outside: OutsideVoice;
  readonly annotations: SharedItems;
  readonly audioObjects: SharedItems;
  readonly drags: SharedDrags;
  readonly notationCues: SharedNotationCues;
  readonly pages: SharedPages;
}

/** What the room does with each type of message. A new type is one line. */
export function makeRelay(room: RoomParts): Relay {
  const { company, transport, score, presence, latecomers, timers, buffers, outside } = room;
  const { annotations, audioObjects, drags, notationCues, pages } = room;
  const { sendOsc } = outside;

  /** What only the server says, and what nobody acts on. */
  const ignore = () => {};

  const toAll = ({ frame }: AnyArrival) => company.pass(frame);

  const toOthers = ({ frame, from }: AnyArrival) => company.pass(frame, (member) => member !== from);

  /** To others that have this project open, or none. */
  const toOthersOn =
    <A extends AnyArrival>(projectOf: (arrival: A) => string | null | undefined) =>
    (arrival: A) => {
      const project = projectOf(arrival);
      const hears = (member: Member) => !project || !member.project || member.project === project;
      company.pass(arrival.frame, (member) => member !== arrival.from && hears(member));
    };

  /** Another project may have pads and elements of the same names. */
  const toProject = toOthersOn(({ from }: AnyArrival) => from.project);

  const answer =
    <A extends AnyArrival, T extends MessageType>(
      type: T,
      fields: (message: A["message"]) => MessageFields<T>,
    ) =>
    ({ message, from }: A) =>
      company.tell(from, type, fields(message));

  /** Every page announces it; the first one is passed on. */
  const once =
    <A extends AnyArrival>(role: (arrival: A) => void) =>
    (arrival: A) => {
      if (transport.isNews(arrival.message, arrival.from)) role(arrival);
    };

  /** A page out of step shows its text alone: the others have met its cue already, or are still to meet it. */
  const inStep = (role: (arrival: Arrival<"cueText">) => void) => (arrival: Arrival<"cueText">) => {
    const { elapsedTime, at } = arrival.message;
    const isMet = typeof elapsedTime === "number" && !score.hasOtherProject(arrival.from);
    if (!isMet || transport.isAbout(elapsedTime, at)) role(arrival);
  };

  /** Remembers what is true of the room's own score, and passes it on in any case. */
  const keep =
    <A extends AnyArrival>(remember: (arrival: A) => void, role: (arrival: A) => void) =>
    (arrival: A) => {
      if (!score.hasOtherProject(arrival.from)) remember(arrival);
      role(arrival);
    };

  /** What visitors do in another project is their own affair. */
  const here =
    <A extends AnyArrival>(role: (arrival: A) => void, elsewhere: (arrival: A) => void = ignore) =>
    (arrival: A) =>
      score.hasOtherProject(arrival.from) ? elsewhere(arrival) : role(arrival);

  /** A page that asks for what belongs to a project has that project open. */
  const opens =
    (role: (project: string, from: Member) => void | Promise<void>) =>
    ({
      message,
      from,
    }: Arrival<"annotation_list_request" | "audio_object_list_request" | "room_pages_request">) => {
      score.ask(from, message.project);
      return role(message.project, from);
    };

  const fromHost = (role: (arrival: AnyArrival) => void) => (arrival: AnyArrival) => {
    if (arrival.from.line.isHost) role(arrival);
  };

  const isEar = chooseEar();

  return {
    time_ping({ message, from }) {
      company.tell(from, "time_pong", { t0: message.t0, ...transport.clockReading() });
      from.line.flush();
    },

    sync_seen: presence.seeAnswer,

    play: transport.play,
    pause: transport.pause,
    jump: transport.jump,
    set_speed_multiplier: transport.setSpeed,
    cue_pause: transport.pauseForCue,
    dismiss_pause_countdown: transport.dismissCountdown,
    resume_after_pause: transport.resume,

    score_meta: score.report,
    reset_project_state: score.reset,
    get_repeat_state: answer("repeat_state_map", () => ({
      repeatStateMap: {},
      // Of a server that has just been started, pages know better.
      project: transport.isNew() ? null : score.project(),
      ...transport.passes(),
    })),

    update_client_name(arrival) {
      const { from } = arrival;
      const oldName = from.name;
      presence.rename(arrival);
      if (from.name !== oldName) buffers.release(from, oldName);
    },
    osc_output_state: presence.setOscOutput,
    leader_announce: presence.volunteer,

    view_nav(arrival) {
      const { kind, params, at } = arrival.message;
      // Schedules of pages and their skips say for themselves what is past.
      const isTimeless = kind === "page" || kind === "skip";
      if (!isTimeless && transport.isOvertaken(at, arrival.from)) return;
      if (kind === "passes" && typeof params === "object" && params) transport.notePasses(params);
      if (pages.hear(arrival)) toOthersOn(({ from }) => from.project)(arrival);
    },
    room_pages_request: opens(pages.answer),
    control_set: toOthers,
    cueText: inStep(once(toOthersOn(({ from }) => from.project))),
    cueTriggered: toOthers,
    cueStop: toOthers,
    audio_cue: toOthers,
    livecode_exec: toOthers,

    visibility_sync: toOthersOn(({ message }) => message.project),
    arm_sync: once(
      keep(
        latecomers.arm,
        toOthersOn(({ from }) => from.project),
      ),
    ),
    reset_all_states: here(latecomers.forgetAnimations),
    anim_pos_sync(arrival) {
      if (presence.isLeader(arrival.from)) keep(latecomers.heartbeat, toOthers)(arrival);
    },
    anim_pos_request: toOthers,
    metro_request: toOthersOn(({ message }) => message.project),
    metro_sync: toOthersOn(({ message }) => message.project),
    osc_toggle_sync: keep(latecomers.toggleOsc, toOthers),
    toggle_state_sync: toOthers,
    pos_sync: keep(latecomers.move, toProject),
    xy_preset_sync: once(keep(latecomers.rest, toProject)),
    o2p_preset_sync: once(keep(latecomers.rest, toProject)),

    annotation_add: annotations.put,
    annotation_update: annotations.put,
    annotation_delete: annotations.remove,
    annotation_list_request: opens(annotations.answer),
    audio_object_add: audioObjects.put,
    audio_object_update: audioObjects.put,
    audio_object_delete: audioObjects.remove,
    audio_object_list_request: opens(audioObjects.answer),
    audio_object_trigger: toAll,
    audio_object_stop: toAll,
    // A pointer that has gone may have been on another score.
    pointer_position: toOthersOn(({ message, from }) => (message.x === null ? null : from.project)),
    room_level(arrival) {
      if (isEar(arrival.from)) toProject(arrival);
    },
    drag_position: drags.move,
    drag_positions_request: drags.answer,
    drag_positions_reset: drags.reset,
    notation_cues_request: notationCues.answer,
    notation_cues_store: notationCues.replace,

    livecode_buffer_update: buffers.update,
    livecode_buffer_request: answer("livecode_buffer_list", ({ project }) => buffers.list(project)),
    livecode_chat: toOthers,

    stopwatch_control: here(
      timers.controlStopwatch,
      toOthersOn(({ from }) => from.project),
    ),
    stopwatch_start: toOthers,
    cue_triggered: toOthers,
    countdown_sequences: here(timers.offerSequences),
    countdown_control: here(timers.controlCountdown),

    osc_value: sendOsc,
    osc_trigger: sendOsc,
    osc_control: sendOsc,
    osc_rotate: sendOsc,
    osc_scale: sendOsc,
    osc_color: sendOsc,
    osc_fade: sendOsc,
    osc_synth: sendOsc,
    osc_audio_pool: sendOsc,
    osc_audio_trigger: sendOsc,
    osc_obj2path: sendOsc,
    osc_audio_play: sendOsc,
    osc_audio_stop: sendOsc,
    "velmora/metro": sendOsc,
    toggle_claim: sendOsc,
    midi_note: outside.playNote,

    kill_audio: fromHost(toAll),
    set_mute: fromHost(toAll),
    force_reload: fromHost(toAll),

    room_pages: ignore,
    welcome: ignore,
    sync: ignore,
    time_pong: ignore,
    pause_tick: ignore,
    client_list: ignore,
    has_leader: ignore,
    leader_step_down: ignore,
    anim_state_snapshot: ignore,
    pos_sync_snapshot: ignore,
    sw_panel_sync: ignore,
    annotation_list_response: ignore,
    annotation_sync: ignore,
    audio_object_list_response: ignore,
    project_data_refreshed: ignore,
    items_saved: ignore,
    disk_notice: ignore,
    drag_positions_response: ignore,
    notation_cues_response: ignore,
    livecode_buffer_list: ignore,
    livecode_buffer_clear: ignore,
    countdown_cue_complete: ignore,
    osc_in: ignore,
    midi_in: ignore,
    repeat_state_map: ignore,
    repeat_update: ignore,
    cuePause: ignore,
    cuePause_ack: ignore,
    controlxy_add: ignore,
    controlxy_update: ignore,
    controlxy_delete: ignore,
  };
}
