/*
 * Speaks plain HTTP over bare sockets to a running server, once waiting for each answer and once
 * sending everything together.
 */
import { once } from "node:events";
import { connect } from "node:net";
import { expect, test } from "vitest";
import { serverForTests } from "../../serverForTests.ts";

test("a connection asks for as much as it likes, one thing after the other, and not for thousands at once", async () => {
  const server = await serverForTests({ "projects/Tide/score.svg": "<svg/>" });
  const request = "GET /api/projects HTTP/1.1\r\nHost: 127.0.0.1\r\n\r\n";
  const open = () => connect(Number(new URL(server.address).port), "127.0.0.1").setEncoding("utf8");
  const patient = open();
  // Thirty is more than may be under way at once, so answered requests must have left the count.
  for (let asked = 0; asked < 30; asked++) {
    patient.write(request);
    expect(String(await once(patient, "data"))).toMatch("Tide");
  }
  patient.destroy();

  const greedy = open().on("error", () => {});
  let answers = "";
  greedy.on("data", (text) => {
    answers += text;
  });
  greedy.write(request.repeat(1000));
  await once(greedy, "close");
  // Splitting gives one piece more than there are answers, so at most 18 came.
  expect(answers.split("HTTP/1.1").length).toBeLessThan(20);
  await server.end();
});
