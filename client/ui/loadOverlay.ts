import { publish } from "../core/pageGlobals.ts";
import { element } from "./element.ts";

/**
 * The card that covers the page while a project loads: what happens now and how far it is. It stays until every
 * registered task has ended. When only sounds are still on their way, it steps aside, and the score can be played.
 */
const MAX_MESSAGES = 5;
/** The last stage stays readable this long; the fade itself takes 250 ms. */
const HIDE_DELAY_MS = 300;

interface OverlayParts {
  readonly overlay: HTMLElement;
  readonly project: Element;
  readonly bar: HTMLElement;
  readonly log: Element;
}

let parts: OverlayParts | null = null;
let isVisible = false;
/** Counts the loads shown, so that the timers of an overtaken one leave the new one's card alone. */
let shown = 0;
let hideRequested = false;
let baseProgress = 0;
let registered = 0;
let completed = 0;
let audioRegistered = 0;
/** How much of each task is done, from 0 to 1. */
const pending = new Map<string, number>();

export function showLoader(projectName = "project"): void {
  parts ??= findOverlay();
  const { overlay, project, bar, log } = parts;
  shown++;
  isVisible = true;
  hideRequested = false;
  baseProgress = registered = completed = audioRegistered = 0;
  pending.clear();
  project.textContent = `Loading "${projectName}"`;
  bar.style.width = "0%";
  log.replaceChildren();
  setSubtitle("");
  for (const property of ["opacity", "visibility", "pointer-events"]) overlay.style.removeProperty(property);
  overlay.classList.remove("is-aside");
  overlay.classList.add("visible");
}

/** A new stage, a new percentage, or both. */
export function updateLoader(message?: string, progress?: number): void {
  if (!parts || !isVisible) return;
  if (progress !== undefined) {
    baseProgress = progress;
    drawBar();
  }
  if (!message) return;
  finishActiveLine();
  parts.log.append(element("div", { class: "msg active" }, message));
  while (parts.log.childElementCount > MAX_MESSAGES) parts.log.firstElementChild?.remove();
}

/** Keeps the overlay up until `completeTask` is called with the same id. */
export function registerTask(id: string): void {
  if (!isVisible) return;
  pending.set(id, 0);
  registered++;
  if (isAudioTask(id)) audioRegistered++;
  drawBar();
  if (isAudioTask(id)) showAudioCount();
}

/** `share` is what has been done of the task, from 0 to 1. */
export function advanceTask(id: string, share: number): void {
  if (!pending.has(id)) return;
  pending.set(id, share);
  drawBar();
}

export function completeTask(id: string): void {
  if (!pending.delete(id)) return;
  completed++;
  drawBar();
  if (pending.size > 0) {
    if (pendingAudio() > 0) showAudioCount();
    else setSubtitle(`${counted(pending.size, "task")} remaining...`);
    if (hideRequested) stepAside();
    return;
  }
  if (audioRegistered > 0) {
    mergeLines(
      (text) => text.startsWith("Loading "),
      `Loaded ${counted(audioRegistered, "audio file")}`,
      "done",
    );
  }
  setSubtitle("");
  if (hideRequested) hideSoon();
}

/** Hides the overlay now, or once the last task has ended. */
export function hideLoader(): void {
  parts ??= findOverlay();
  // The page's first script may have shown the card before any load began.
  isVisible ||= parts.overlay.classList.contains("visible");
  if (!isVisible) return;
  finishActiveLine();
  if (pending.size > 0) waitForTasks();
  else hideSoon();
}

publish({ showLoader, updateLoader, hideLoader, registerTask, completeTask });

function hideSoon(): void {
  const load = shown;
  setTimeout(() => {
    if (load !== shown || !isVisible) return;
    if (pending.size > 0) {
      waitForTasks();
      return;
    }
    parts?.overlay.classList.remove("visible");
    isVisible = false;
    hideRequested = false;
    setTimeout(removeFromSight, HIDE_DELAY_MS);
  }, HIDE_DELAY_MS);
}

function waitForTasks(): void {
  hideRequested = true;
  if (pendingAudio() > 0) showAudioCount();
  stepAside();
}

/** Uncovers the score, unless it lacks more than its sounds. */
function stepAside(): void {
  if (pendingAudio() < pending.size) return;
  parts?.overlay.classList.add("is-aside");
  drawBar();
}

/** A fade makes no progress in a background tab. */
function removeFromSight(): void {
  if (isVisible || !parts) return;
  Object.assign(parts.overlay.style, { opacity: "0", visibility: "hidden", pointerEvents: "none" });
}

/** Stages fill the bar to 85 %, tasks the rest; those that are left at the end have it for themselves. */
function drawBar(): void {
  if (!parts) return;
  const done = [...pending.values()].reduce((sum, share) => sum + share, completed) / (registered || 1);
  const stages = Math.min(baseProgress, 85);
  const [from, length] = parts.overlay.classList.contains("is-aside") ? [0, 100] : [stages, 15];
  const progress = registered > 0 ? from + done * length : baseProgress;
  parts.bar.style.width = `${Math.min(100, Math.max(0, progress))}%`;
}

function showAudioCount(): void {
  const left = pendingAudio();
  mergeLines(
    (text) => text === "Ready" || text.startsWith("Loading "),
    `Loading audio files... (${audioRegistered - left}/${audioRegistered})`,
    "active",
  );
  setSubtitle(`${counted(left, "file")} remaining...`);
}

/** The chosen lines become one that tells how the sounds come along. */
function mergeLines(chosen: (text: string) => boolean, text: string, state: "active" | "done"): void {
  const lines = [...(parts?.log.children ?? [])].filter((line) => chosen(line.textContent ?? ""));
  const last = lines.pop();
  for (const line of lines) line.remove();
  if (last) {
    last.textContent = text;
    last.className = `msg ${state}`;
  }
}

function finishActiveLine(): void {
  for (const line of parts?.log.querySelectorAll(".active") ?? []) line.className = "msg done";
}

function setSubtitle(text: string): void {
  if (!parts) return;
  const subtitle = parts.overlay.querySelector<HTMLElement>(".velmora-loader-subtitle");
  if (subtitle) {
    subtitle.textContent = text;
    subtitle.style.display = text ? "" : "none";
  } else if (text) {
    parts.bar.parentElement?.after(element("div", { class: "velmora-loader-subtitle" }, text));
  }
}

const isAudioTask = (id: string): boolean => /^(audio:|pool-|impulse-)/.test(id);
const pendingAudio = (): number => [...pending.keys()].filter(isAudioTask).length;
const counted = (count: number, noun: string): string => `${count} ${noun}${count === 1 ? "" : "s"}`;

function findOverlay(): OverlayParts {
  const overlay = document.getElementById("velmora-loader") ?? buildOverlay();
  const part = (name: string) => overlay.querySelector<HTMLElement>(`.velmora-loader-${name}`)!;
  return { overlay, project: part("project"), bar: part("progress-bar"), log: part("messages") };
}

/** For pages other than the score page, whose markup has the overlay from the start. */
function buildOverlay(): HTMLElement {
  const part = (name: string, ...children: (Node | string)[]) =>
    element("div", { class: `velmora-loader-${name}` }, ...children);
  const overlay = element(
    "div",
    { id: "velmora-loader", class: "velmora-loader", role: "status" },
    part(
      "card",
      part("header", part("spinner"), part("project", "Loading...")),
      part("progress", part("progress-bar")),
      part("messages"),
    ),
  );
  document.body.append(overlay);
  return overlay;
}
