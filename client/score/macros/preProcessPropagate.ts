import { seededRandom, seedOf } from "../../../common/seededRandom.ts";
import { publish } from "../../core/pageGlobals.ts";
import { authoredChildren } from "../authoredParent.ts";
import { releaseCues, takeUpCues } from "../cueKeeper.ts";
import { renameReferences } from "../drawing/references.ts";
import { expandPatternFills, patternGroupOf, patternHostOf } from "./preProcessPattern.ts";
import { PROPAGATE_SELECTOR, type PropagateSource, readPropagateSource } from "./propagateSource.ts";
import { applyPlaceholders, readTemplate, uidsIn, withMemberUid } from "./propagateTemplate.ts";

/**
 * `propagate(…)` on a group gives each of its children cues of its own, with its own draws and uid. The
 * template is then parked in an attribute, so that the group is not expanded twice and can be edited.
 */
const PARKED = "data-velmora-propagate-id";
const LEGACY = "data-velmora-propagate-legacy";
const DISK_ID = "data-velmora-diskid";
const MEMBER = "data-velmora-propagate-child";
const AUTHORED = "data-velmora-propagate-orig";

/** Expands every propagate group under the root, also those that another one creates. */
export function propagate(root: Element | null | undefined): void {
  if (!root) return;
  expandPatternFills(root);
  while (expandGroups(root)) {}
}

/** Puts a group's members back as authored and ends what their cues have started; answers their number. */
export function unexpandPropagateGroup(group: Element): number {
  const owner = patternGroupOf(group) ?? group;
  const members = membersExpandedBy(owner);
  for (const member of members) {
    releaseCues(member);
    setOrRemove(member, "data-velmora", member.getAttribute(AUTHORED));
    member.removeAttribute(AUTHORED);
    member.removeAttribute(MEMBER);
  }
  return members.length;
}

/** Expands groups again whose templates were put back where `readPropagateSource` reads them, edited or not. */
export async function reexpandPropagateGroups(groups: readonly Element[]): Promise<void> {
  const drawing = groups[0]?.closest("svg");
  if (!drawing) return;
  for (const group of groups) unexpandWithNested(group);
  propagate(drawing);
  await Promise.all(groups.map((group) => takeUpCues(patternGroupOf(group) ?? group)));
}

/** The numbers of groups, by which their members are called. */
const numbers = new WeakMap<Element, number>();

/**
 * Numbers the groups of a drawing as if it had just been opened, from all its elements in the order of its file, and from the
 * `cues` that some of them are about to get. Answers those that had another number.
 */
export function numberGroups(elements: readonly Element[], cues: ReadonlyMap<Element, string>): Element[] {
  const groups = elements.flatMap((element) => {
    const group = patternGroupOf(element) ?? element;
    return (cues.get(element)?.includes("propagate(") ?? isDrawnGroup(group)) ? group : [];
  });
  const renumbered = groups.filter((group, at) => numbers.has(group) && numbers.get(group) !== at);
  for (const [at, group] of groups.entries()) numbers.set(group, at);
  return renumbered;
}

/** Whether a group has its template from the drawing, and not from the group around it. */
function isDrawnGroup(element: Element): boolean {
  const isOwn = !element.hasAttribute(MEMBER) || /\bpropagate\(/.test(element.getAttribute(AUTHORED) ?? "");
  return isOwn && element.matches(`[${PARKED}], ${PROPAGATE_SELECTOR}`);
}

/** One pass over the groups that carry a template now; answers whether it expanded any. */
function expandGroups(root: Element): boolean {
  const groups = [...root.querySelectorAll(PROPAGATE_SELECTOR)];
  if (groups.length === 0) return false;
  console.info(`[propagate] Found ${groups.length} groups`);
  const uids = makeUids(root.ownerDocument);
  const renamed: [string, string][] = [];
  let expanded = false;
  groups.forEach((group, passIndex) => {
    const source = readPropagateSource(group);
    if (!source) return;
    const number = numbers.get(group) ?? passIndex;
    numbers.set(group, number);
    if (source.fromId || !group.id) {
      const id = plainGroupId(source.template, number, root);
      renamed.push([group.id, id]);
      group.id = id;
    }
    // All screens draw the same.
    const random = seededRandom(seedOf(`${group.id} ${source.template}`));
    const template = readTemplate(source.template);
    const members = authoredChildren(group);
    if (typeof template === "string") refuse(template, source);
    else if (members.length === 0) refuse("no children inside group", source);
    else {
      members.forEach((member, index) => {
        uids.release(member);
        const cues = template.cues.map((cue) =>
          withMemberUid(applyPlaceholders(cue, template.args, random), index, () => uids.next(number, index)),
        );
        expandMember(member, cues.join(" "));
        console.debug(`[propagate] #${index} → data-velmora="${cues.join(" ")}"`);
      });
      expanded = true;
    }
    park(group, source);
  });
  renameReferences(root, renamed);
  return expanded;
}

function refuse(reason: string, { template }: PropagateSource): void {
  console.warn(`[propagate] ⚠️ ${reason} — not expanding: ${template}`);
}

function expandMember(member: Element, cues: string): void {
  const authored = member.getAttribute("data-velmora");
  if (authored !== null && !member.hasAttribute(AUTHORED)) member.setAttribute(AUTHORED, authored);
  // A member that is a group itself keeps its template, which is expanded in its turn.
  const own = readPropagateSource(member);
  member.setAttribute("data-velmora", own && !own.fromId ? `${own.template} ${cues}` : cues);
  member.setAttribute(MEMBER, "true");
}

/** Takes the template out of the attribute it was read from, so that no later pass finds it there. */
function park(group: Element, source: PropagateSource): void {
  group.setAttribute(PARKED, source.template);
  if (source.fromId) {
    group.setAttribute(LEGACY, "1");
    group.setAttribute(DISK_ID, source.template);
  } else {
    group.removeAttribute(LEGACY);
    setOrRemove(group, "data-velmora", source.rest || null);
    group.setAttribute(DISK_ID, patternHostOf(group)?.id || group.id);
  }
}

/** An id that stays the same on every load and that no scan takes for a cue. */
function plainGroupId(template: string, number: number, root: Element): string {
  const base = `propagate-${uidsIn(template)[0] ?? number}`;
  const taken = new Set(Array.from(root.querySelectorAll('[id^="propagate-"]'), ({ id }) => id));
  let id = base;
  for (let count = 2; taken.has(id); count++) id = `${base}-${count}`;
  return id;
}

function membersExpandedBy(group: Element): Element[] {
  return [...group.querySelectorAll(`[${MEMBER}]`)].filter(
    (member) => member.parentElement?.closest(`[${PARKED}], ${PROPAGATE_SELECTOR}`) === group,
  );
}

/** A member that is a group itself gets its cues anew with the outer group, so its own members let go first. */
function unexpandWithNested(group: Element): void {
  const nested = membersExpandedBy(patternGroupOf(group) ?? group).filter(
    (member) => member.hasAttribute(PARKED) && !member.hasAttribute(LEGACY),
  );
  for (const member of nested) {
    unexpandWithNested(member);
    member.removeAttribute(PARKED);
  }
  unexpandPropagateGroup(group);
}

function setOrRemove(element: Element, attribute: string, value: string | null): void {
  if (value === null) element.removeAttribute(attribute);
  else element.setAttribute(attribute, value);
}

/** Hands out "prop_GROUP_MEMBER", passing over what another element of the page already carries. */
function makeUids(page: Document) {
  const taken = new Set(
    [...page.querySelectorAll('[data-velmora*="prop_"], [id*="prop_"]')].flatMap(carriedBy),
  );
  return {
    /** The element is about to get other cues. */
    release(element: Element): void {
      for (const uid of carriedBy(element)) taken.delete(uid);
    },
    next(group: number, member: number): string {
      let uid = `prop_${group}_${member}`;
      for (let free = group + 1; taken.has(uid); free++) uid = `prop_${free}_${member}`;
      taken.add(uid);
      return uid;
    },
  };
}

/** A template that still waits for its expansion names no element. */
function carriedBy(element: Element): string[] {
  return readPropagateSource(element) ? [] : uidsIn(element.getAttribute("data-velmora") || element.id);
}

publish({ propagate });
