import { expect, test } from "vitest";
import { openLineForTests } from "../../core/openLineForTests.ts";
import { handleSocketMessage } from "../../core/room.ts";
import { project } from "../../state/project.ts";
import { shareStanding } from "./standing.ts";

const told = openLineForTests();

test("whoever is reloaded before its turn to answer does so as it goes, and only then", () => {
  Object.assign(project, { currentProject: "piece", _projectLoaded: true });
  shareStanding("text", { tell: () => [{ uid: "soft", element: null, since: 0 }], join() {} });
  const answers = () =>
    told.flatMap((message) => (message.type === "standing_cues" ? message.cues.map(({ uid }) => uid) : []));
  const leave = () => dispatchEvent(new Event("pagehide"));
  leave();
  handleSocketMessage(JSON.stringify({ type: "standing_request", project: "piece" }));
  expect(answers()).toEqual([]);
  leave();
  leave();
  expect(answers()).toEqual(["soft"]);
});
