/** The cues that play files or draw notes: every parameter in `params`, the main ones beside it as well. */
import type { CueAudio, CueAudioImpulse, CueAudioPool, CueNotation, CueParams, CueVideo } from "./ast.ts";
import { maybeConvertLink } from "./signalReferences.ts";
import type { TokenReader } from "./tokenReader.ts";
import { conditionOr, toAudioValue, toRecord, toValue } from "./values.ts";
import { readParameterList, readStrictParameterList, VIDEO } from "./written.ts";

/**
 * A default may lean on one that stands before it in the list, so `fade` has to come ahead of
 * `fadeIn` and `fadeOut`: fade:2 with fadeOut:5 gives a `fadeIn` of 2 and a `fadeOut` of 5. An
 * unwritten `uid` becomes `src`, while `params` keeps what was written and none of these defaults.
 */
export function readAudio(reader: TokenReader): CueAudio {
  const params = readAudioParams(reader);
  const {
    src,
    amp = 1,
    loop = 1,
    fade = 0,
    fadeIn = fade,
    fadeOut = fade,
    toggle = false,
    uid = src,
  } = params;
  return { type: "cueAudio", src, amp, loop, fadeIn, fadeOut, toggle, uid, params };
}

export function readAudioPool(reader: TokenReader): CueAudioPool {
  return { type: "cueAudioPool", ...folderOf(readAudioParams(reader)) };
}

export function readAudioImpulse(reader: TokenReader): CueAudioImpulse {
  const params = readAudioParams(reader);
  const { rate = 30, jitter = 0, lifetime = "region" } = params;
  return { type: "cueAudioImpulse", ...folderOf(params), rate, jitter, lifetime };
}

/**
 * Takes the strict list with what `VIDEO` allows, so loop:true is refused where loop:1 passes. A
 * value may become a link to a live signal, but `if` is not read as a condition here.
 */
export function readVideo(reader: TokenReader): CueVideo {
  const parameters = readStrictParameterList(reader, VIDEO);
  return { type: "cueVideo", params: toRecord(parameters, (value) => maybeConvertLink(toValue(value))) };
}

export function readNotation(reader: TokenReader): CueNotation {
  const parameters = readParameterList(reader);
  return {
    type: "cueNotation",
    params: toRecord(parameters, (value, key) => conditionOr(key, toValue(value))),
  };
}

function readAudioParams(reader: TokenReader): CueParams {
  return toRecord(readParameterList(reader), (value, key) => conditionOr(key, toAudioValue(value)));
}

/**
 * `path`, `glob`, `uid` and `group` have no default and stay undefined when they are not written.
 */
function folderOf(params: CueParams): Omit<CueAudioPool, "type"> {
  const { path, glob, format = "wav", mode = "shuffle", uid, group } = params;
  return { path, glob, format, mode, uid, group, params };
}
