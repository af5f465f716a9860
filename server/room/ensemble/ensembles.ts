import type { Message } from "../../../common/messages.ts";
import { NO_PROJECT } from "../../../common/projectName.ts";
import { isAwake } from "../people/attention.ts";
import type { Company, Member } from "../people/company.ts";
import { majority } from "../transport/majority.ts";
import { type Ensemble, type EnsembleOptions, openEnsemble } from "./ensemble.ts";

/** How long an ensemble that everybody has left plays on, in ms, for those who were cut off. */
const FORGOTTEN_MS = 3_600_000;
/** So long a conductor waits for pages that reload: most are back by then, and else there is nobody to conduct. */
const PATIENCE_MS = 2000;
/** A page that has been silent for so long sleeps, and is not only busy. */
const ASLEEP_MS = 5000;
/** Ensembles without anybody that are kept: whoever connects can name projects that are none. */
const MOST_EMPTY = 50;

export type Ensembles = ReturnType<typeof gatherEnsembles>;

/** How a connection's address says what its page has to do with a project. */
export type Arriving =
  /** The page is about to open it. */
  | { readonly opens: string }
  /** The page was cut off from it, and last heard the room at this moment of the room's clock. */
  | { readonly plays: string; readonly lastHeard?: number }
  /** A window without a score, for those who have it open. */
  | { readonly beside: string };

/**
 * Who plays with whom: everybody with those who have the same project open. A window without a project, like the
 * conductor's, goes with the project that most have open.
 */
export function gatherEnsembles(company: Company, options: Omit<EnsembleOptions, "openProjects">) {
  const ensembles = new Map<string | null, Ensemble>();
  const places = new Map<Member, Ensemble>();
  /** Projects that the last one has left for another. */
  const givenUp = new Set<string | null>();
  let mostOpen: string | null = null;
  let openProjects: readonly string[] = [];

  function find(project: string | null): Ensemble {
    const ensemble =
      ensembles.get(project) ?? openEnsemble(project, { ...options, openProjects: () => openProjects });
    ensembles.set(project, ensemble);
    return ensemble;
  }

  /** The projects that people have before them, one for each page. */
  const look = () =>
    [...company.members].flatMap(({ project, isAtStartScreen }) => (isAtStartScreen ? [] : (project ?? [])));

  /** Brings everybody to where they belong. */
  function gather(): void {
    // Pages that reload would have the conductor look into another project for a moment.
    if (!ensembles.get(mostOpen)?.wasJustLeft(PATIENCE_MS)) mostOpen = majority(mostOpen, look());
    for (const member of company.members) {
      const ensemble = find(member.project ?? member.beside ?? mostOpen);
      const before = places.get(member);
      if (ensemble === before) continue;
      before?.leave(member);
      places.set(member, ensemble);
      ensemble.enter(member);
    }
  }

  function end(ensemble: Ensemble | undefined): void {
    if (!ensemble) return;
    ensemble.close();
    ensembles.delete(ensemble.project);
  }

  function giveUp(project: string): void {
    end(ensembles.get(project));
    givenUp.add(project);
    const [oldest] = givenUp;
    if (givenUp.size > MOST_EMPTY && oldest) givenUp.delete(oldest);
  }

  /** Somebody has gone on to another project, and does not come back like those who are cut off: the last one ends it. */
  function goOnFrom(before: string | null, project: string): void {
    if (before === null || before === project) return;
    const left = [...company.members].filter((member) => member.project === before);
    const then = performance.now() - ASLEEP_MS;
    if (left.length === 0) giveUp(before);
    // A phone that sleeps would wake, and play it alone.
    else if (!left.some(({ attention }) => isAwake(attention, then)))
      ensembles.get(before)?.transport.stand();
  }

  function hold(from: Member, project: string): void {
    const before = from.project;
    from.project = project;
    goOnFrom(before, project);
  }

  /** Ends what others have left in the project long ago. */
  function beginAlone(from: Member, project: string): void {
    const ensemble = ensembles.get(project);
    if (ensemble?.isAlone(from)) end(ensemble);
  }

  /** A page begins with a project, and hears all that the others share there, even if it went with them before. */
  function open(from: Member, project: string): void {
    if (project === NO_PROJECT) return;
    beginAlone(from, project);
    givenUp.delete(project);
    const before = places.get(from);
    hold(from, project);
    gather();
    if (places.get(from) === before) before?.greet(from);
  }

  /** A page comes back that has had the project open for a while. */
  function rejoin(from: Member, project: string, lastHeard?: number): void {
    if (project === NO_PROJECT) return;
    if (lastHeard !== undefined) {
      ensembles.get(project)?.heedWhoPlayedOn(lastHeard);
      if (givenUp.has(project)) company.tell(from, "pause", {});
    }
    hold(from, project);
    gather();
  }

  return {
    of: (member: Member): Ensemble => places.get(member) ?? find(mostOpen),
    all: (): readonly Ensemble[] => [...ensembles.values()],
    rejoin,

    /** Says that a page has a project open, whether it has said so before or not. */
    haveOpen(from: Member, project: string): void {
      if (from.project !== project) open(from, project);
    },

    arrive(member: Member, arriving: Arriving | null): void {
      if (arriving && "opens" in arriving) open(member, arriving.opens);
      else if (arriving && "plays" in arriving) {
        rejoin(member, arriving.plays, arriving.lastHeard);
        // Else one would lead that has just come, and on whose screen nothing has begun yet.
        const ensemble = places.get(member);
        if (!ensemble?.leadership.leader()) ensemble?.company.tell(member, "leader_step_down", {});
      } else {
        member.beside = arriving?.beside ?? null;
        gather();
      }
    },

    /** A page opens a project after another one, or anew. Who follows a link has said so already, as it connected. */
    openAfter(from: Member, { project, after, goesOn }: Message<"reset_project_state">): void {
      const isThere = from.project === project;
      // A page that has told the length of its score has had it open, and has a new drawing.
      if (isThere && goesOn && from.score?.project === project) places.get(from)?.redraw(from);
      else if (!isThere || (after === project && !goesOn)) open(from, project);
      goOnFrom(after ?? null, project);
      gather();
    },

    left(member: Member): void {
      places.get(member)?.leave(member);
      places.delete(member);
      gather();
    },

    /** To be called a few times a second. */
    settle(): void {
      gather();
      const seen = new Set(look());
      const stillOpen = openProjects.filter((name) => seen.has(name) || ensembles.get(name)?.wasJustLeft());
      openProjects = [...[...seen].filter((name) => !stillOpen.includes(name)), ...stillOpen];
      for (const ensemble of ensembles.values()) ensemble.settle();
      const empty = [...ensembles.values()]
        .filter(({ company }) => company.members.size === 0)
        .sort((a, b) => b.lastLeft() - a.lastLeft());
      const isOld = ({ lastLeft }: Ensemble) => performance.now() - lastLeft() > FORGOTTEN_MS;
      for (const [at, ensemble] of empty.entries()) if (at >= MOST_EMPTY || isOld(ensemble)) end(ensemble);
    },

    close(): void {
      for (const ensemble of ensembles.values()) ensemble.close();
    },
  };
}
