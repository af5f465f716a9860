/*
 * Runs the project routes against a real server on a folder of its own, and checks both the
 * answers and what then lies on disk. Two tests start a separate server, as one takes away access
 * rights and the other closes the server during an upload. The rest share one and run in the order
 * written, so what a test leaves behind is there for the next. The last test moves projects out of
 * the demos folder, which the listing at the beginning still expects there.
 */
import {
  chmodSync,
  existsSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { connect } from "node:net";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { form, serverForTests } from "../../serverForTests.ts";

let server: Awaited<ReturnType<typeof serverForTests>>;
/**
 * A function of the path, as the server's root is known only once `beforeAll` has run.
 */
const inProjects = (path: string) => join(server.root, "projects", path);

beforeAll(async () => {
  // The names are chosen to clash. "Tide" is both a project and a demo, "notes" and "shared" are
  // folders that must not be listed, and "Old" holds names that Windows could not open. The score
  // of "Night" has 2 ** 20 spaces and its tags, so it is just over the limit for pictures.
  server = await serverForTests({
    "projects/Tide/score.svg": "<svg/>",
    "projects/Tide/score-b.svg": "<svg/>",
    "projects/Tide/score10.svg": "<svg/>",
    "projects/Tide/blocks/soft/low notes/b.svg": "",
    "projects/Tide/blocks/soft/low notes/a.SVG": "",
    "projects/Tide/blocks/soft/low notes/a.txt": "",
    "projects/Tide/extensions/b.js": "",
    "projects/Tide/extensions/a.js": "",
    "projects/Old/score.svg": "<svg/>",
    "projects/Old/audio/why?/old:.wav": "old",
    "projects/shared/audio/hall.wav": "",
    "projects/shared/pages/x.svg": "",
    "projects/notes/readme.txt": "no project",
    "projects/Book/pages/a.svg": "<svg>a</svg>",
    "projects/Book/pages/home.svg": "<svg>home</svg>",
    "projects/Night/score.svg": `<svg>${" ".repeat(2 ** 20)}</svg>`,
    "demos/demo-one/preferences.json":
      '{"projectTitle":"One","projectDescription":"A wheel","demoCategory":"Animation"}',
    "demos/Old piece/score.svg": "<svg>old</svg>",
    "demos/Tide/score.svg": "<svg>another</svg>",
    "outside/secret.txt": "untouched",
  });
});
afterAll(() => server.end());

test("lists the user's projects, then the demos, and describes them", async () => {
  // "Tide" appears once although there is a demo of that name too. Only "demo-one" has
  // preferences, so the others come with nothing but their name.
  expect((await server.get("/api/projects")).body).toEqual([
    { name: "Book" },
    { name: "Night" },
    { name: "Old" },
    { name: "Tide" },
    { name: "Old piece" },
    { name: "demo-one", title: "One", description: "A wheel", category: "Animation" },
  ]);
  // By character code "-" comes before ".", so a plain sort would begin with "score-b.svg"; the
  // main score has to be first all the same.
  expect((await server.get("/api/score-files/Tide")).body).toEqual([
    "score.svg",
    "score-b.svg",
    "score10.svg",
  ]);
  expect((await server.get("/api/extensions/Tide")).body).toEqual(["a.js", "b.js"]);
  // The project exists but has no such folder, which is answered with 404 and not with an empty
  // list.
  expect((await server.get("/api/extensions/demo-one")).status).toBe(404);
  // The folder's name holds a space, so this also covers the decoding of the address.
  const blocks = await server.get("/api/block-list/Tide/soft/low%20notes");
  // "a.SVG" counts as a drawing in spite of its capitals, "a.txt" does not.
  expect(blocks.body).toEqual({ files: ["a.SVG", "b.svg"] });
  expect((await server.get("/api/block-list/Tide/hard")).status).toBe(404);
});

test("a piece whose folder cannot be read is listed with the reason", async () => {
  const ending = await serverForTests({
    "projects/Tide/score.svg": "<svg/>",
    "projects/Locked/score.svg": "<svg/>",
    "projects/Book/pages/home.svg": "<svg/>",
    "projects/notes/readme.txt": "no project",
  });
  const at = (name: string) => join(ending.root, "projects", name);
  // A link to nowhere stands for a disk that is not connected.
  symlinkSync("/no/such/disk", at("Unplugged"));
  // "Locked" is closed as a whole. Of "Book" only the pages are, so the reason given has to name
  // that inner folder.
  for (const name of ["Locked", "Book/pages"]) chmodSync(at(name), 0);
  // Nothing is locked to the system's own user.
  const isRoot = process.getuid?.() === 0;
  // Another user must be able to pass through the root, or everything below it would be unreadable
  // and not just the two folders.
  chmodSync(ending.root, 0o755);
  if (isRoot) process.seteuid?.(65534);
  // The change of user holds for the whole process, so it is taken back even if the request fails.
  // The tests after this one would otherwise run without their rights.
  const { body } = await ending.get("/api/projects").finally(() => isRoot && process.seteuid?.(0));
  expect(body).toEqual([
    { name: "Tide" },
    { name: "Book", problem: 'The server may not read or write "pages".' },
    { name: "Locked", problem: 'The server may not read or write "Locked".' },
    { name: "Unplugged", problem: expect.stringContaining("unplugged") },
  ]);
  // Without their rights back, the folders could not be emptied when the server's files are
  // cleared away.
  for (const name of ["Locked", "Book/pages"]) chmodSync(at(name), 0o700);
  await ending.end();
});

// In "Book" the page "home" wins over "a", though "a" comes first in the alphabet. "Night" has a
// drawing that is too large and "demo-one" has none, and both give 204; only a project that does
// not exist gives 404.
test.each([
  ["Tide", 200, "<svg/>"],
  ["Book", 200, "<svg>home</svg>"],
  ["Night", 204, ""],
  ["demo-one", 204, ""],
  ["Gone", 404, expect.anything()],
])("the list's picture of %s", async (name, status, body) => {
  expect(await server.get(`/api/project-picture/${name}`)).toEqual({ status, body });
});

test("a new project opens with a score, and never replaces one", async () => {
  const create = (name: string) => server.post("/api/project/new", { name });
  expect(await create("Étude nº 1")).toEqual({ status: 200, body: { ok: true } });
  // The whole folder is compared, so a file left over from making the project would show here too.
  expect(readdirSync(inProjects("Étude nº 1"))).toEqual([
    "audio",
    "extensions",
    "images",
    "pages",
    "preferences.json",
    "score.svg",
    "texts",
    "video",
  ]);
  expect((await server.get(`/scores/${encodeURIComponent("Étude nº 1")}/score.svg`)).body).toMatch("<svg");
  await server.post("/api/project/new", { name: "Imported", withoutScore: true });
  expect(readdirSync(inProjects("Imported"))).not.toContain("score.svg");
  // Without a value of its own, `withoutPreferences` follows `withoutScore`. Here it is false, so
  // the template's preferences are written although there is no score.
  await server.post("/api/project/new", { name: "Lone", withoutScore: true, withoutPreferences: false });
  expect(readdirSync(inProjects("Lone"))).not.toContain("score.svg");
  expect(readFileSync(inProjects("Lone/preferences.json"), "utf8")).toContain('"duration_minutes": 1');
  // A Mac takes the others for the first one.
  for (const taken of ["Étude nº 1", "étude Nº 1", "Étude nº 1".normalize("NFD"), "demo-one"]) {
    expect(await create(taken)).toEqual({
      status: 409,
      body: { ok: false, error: "Project already exists" },
    });
  }
  // Unlike the taken names above, these are refused for what they are, whether or not such a
  // folder exists.
  for (const refused of ["../x", "", ".git", "shared"]) expect((await create(refused)).status).toBe(400);
});

test("an uploaded file gets its place, whichever part of the form comes first", async () => {
  // The parts are sent in the order given. With the file first, the server has to take in the
  // content before it knows where it belongs.
  const upload = (...parts: Parameters<typeof form>) => server.post("/api/project/Tide/file", form(...parts));
  const file = (text: string) => new File([text], "any.txt");
  expect((await upload(["file", file("one")], ["path", "texts/deep/a.txt"])).status).toBe(200);
  expect((await upload(["path", "texts/deep/a.txt"], ["file", file("two")])).status).toBe(200);
  expect(readFileSync(inProjects("Tide/texts/deep/a.txt"), "utf8")).toBe("two");

  // In turn: a step up, an absolute path, steps up from within, backslashes, an empty path and a
  // null character.
  const refused = ["../notes/readme.txt", "/etc/passwd", "a/../../../x", "a\\..\\b", "", "a\0b"];
  for (const path of [...refused, ".Git/config", "texts/HEAD"]) {
    const answer = await upload(["file", file("bad")], ["path", path]);
    expect(answer.status, path).toBe(400);
    expect(answer.body.error).toMatch(/\.$/);
  }
  expect((await upload(["path", "x.txt"])).body.error).toBe("The form holds no file.");
  // "texts" is a folder by now, and an upload must not put a file in its place.
  expect((await upload(["path", "texts"], ["file", file("bad")])).body.error).toMatch(
    "A folder of that name",
  );
  expect(readFileSync(inProjects("notes/readme.txt"), "utf8")).toBe("no project");
  expect(readdirSync(inProjects("Tide/texts"))).toEqual(["deep"]);
  // What was received for the refused uploads must be gone as well, and it would show as a hidden
  // name.
  expect(readdirSync(inProjects("Tide")).filter((name) => name.startsWith("."))).toEqual([]);
});

test("nothing new gets a name that another system could not open, and what has one keeps it", async () => {
  const sound = (name: string) => form(["audio", new File(["new"], name)], ["overwrite", "true"]);
  const file = (path: string) => form(["path", path], ["file", new File(["new"], "x")]);
  // The names are spread over different routes, because each of them can create a file or folder
  // and has to ask the same question.
  const refused: [string, object][] = [
    ["/api/project/Old/file", file("texts/a:b.txt")],
    ["/api/project/Old/file", file("texts/Was nun?/a.txt")],
    ["/api/project/Old/new-page", { name: "con" }],
    ["/api/audio-mkdir/Old", { path: "Was nun?" }],
    ["/api/upload-audio/Old", sound("a:b.wav")],
    ["/api/upload-audio/Old?subdir=aux", sound("a.wav")],
  ];
  for (const [route, body] of refused) {
    const answer = await server.post(route, body);
    expect(answer, route).toMatchObject({ status: 400, body: { error: expect.stringContaining("Windows") } });
  }
  // No "texts" folder has appeared, so the names are checked before any folder is made for them.
  expect(readdirSync(inProjects("Old"))).toEqual(["audio", "score.svg"]);
  expect(readdirSync(inProjects("Old/audio"))).toEqual(["why?"]);
  // The folder "why?" is already there and may take in more, and "old:.wav" may be replaced under
  // its own name.
  for (const name of ["old:.wav", "new.wav"])
    expect((await server.post("/api/upload-audio/Old?subdir=why%3F", sound(name))).status).toBe(200);
  expect(readFileSync(inProjects("Old/audio/why?/old:.wav"), "utf8")).toBe("new");
});

test("no upload takes a name by which the server could no longer save", async () => {
  const upload = async (path: string, text = "[]") =>
    server.post("/api/project/Tide/file", form(["path", path], ["file", new File([text], "x")]));
  // A file named "versions" would stand where the server needs a folder, and "annotations.json/x"
  // would make a folder where it needs a file. Other capitals do not help, as some disks ignore
  // them.
  for (const path of ["versions", "Versions", "audio/.trash", "annotations.json/x", "Score.svg/pages/a.svg"])
    expect(await upload(path)).toMatchObject({
      status: 400,
      body: { error: expect.stringContaining("file") },
    });
  // These are 4 MiB of spaces: for one of the server's own files the size counts as well as the
  // name.
  expect((await upload("ui-state.json", " ".repeat(2 ** 22))).body.error).toMatch("too large");
  // Only the name itself is taken, not every name that begins with it.
  expect((await upload("versions.txt")).status).toBe(200);
});

test("a score that an upload replaces stays among the versions", async () => {
  const publish = form(["path", "score.svg"], ["file", new File(["<svg>new</svg>"], "score.svg")]);
  expect((await server.post("/api/project/demo-one/file", publish)).status).toBe(200);
  // The demo had no score before, so the first upload replaced nothing and there is no version
  // yet.
  expect((await server.get("/api/versions/demo-one")).body.versions).toEqual([]);
  const again = form(["path", "score.svg"], ["file", new File(["<svg>newer</svg>"], "score.svg")]);
  await server.post("/api/project/demo-one/file", again);
  const [version] = (await server.get("/api/versions/demo-one")).body.versions;
  expect((await server.get(`/scores/demo-one/versions/${version.file}`)).body).toBe("<svg>new</svg>");
});

test("no upload replaces what is kept for safety, and what it replaces elsewhere is set aside", async () => {
  const upload = async (path: string, text: string) => {
    const answer = await server.post(
      "/api/project/Safe/file",
      form(["path", path], ["file", new File([text], "x")]),
    );
    return answer.status;
  };
  await server.post("/api/project/new", { name: "Safe" });
  const kept = [
    "versions/2026-01-01T10-00-00.000Z.svg",
    "annotations.deleted.json",
    "audio/.backup/kick.wav",
    "audio/.trash/kick.wav",
  ];
  // The second round sends the same content again, which is accepted because the file is already
  // as wanted. Different content under the same path gets 409 and leaves the file alone.
  for (const path of kept) {
    // A project that is brought from elsewhere has its own, and may be brought again.
    for (const text of ["{}", "{}"]) expect(await upload(path, text), path).toBe(200);
    expect(await upload(path, "other"), path).toBe(409);
    expect(readFileSync(inProjects(`Safe/${path}`), "utf8")).toBe("{}");
  }
  // The link leads into "versions" under another name, so it is not enough to compare the path as
  // it was sent.
  symlinkSync("versions", inProjects("Safe/older"));
  expect(await upload(kept[0]!.replace("versions", "older"), "other")).toBe(409);
  // A packed drawing counts as the same version as an unpacked one of that name, so "b.svg" is
  // refused beside "b.svgz".
  writeFileSync(inProjects("Safe/versions/b.svgz"), "");
  expect(await upload("versions/b.svg", "other")).toBe(409);

  // The second "two" changes nothing and sets nothing aside. Otherwise "two" would lie among the
  // replaced files already, beside "one".
  for (const text of ["one", "two", "two"]) expect(await upload("texts/a.txt", text)).toBe(200);
  expect(readFileSync(inProjects("Safe/texts/a.txt"), "utf8")).toBe("two");
  expect(readFileSync(inProjects("Safe/replaced/texts/a.txt"), "utf8")).toBe("one");
  await upload("texts/a.txt", "three");
  // Both former texts must survive, so the later one gets another name. Only the contents are
  // compared, as that name is not fixed here.
  const texts = readdirSync(inProjects("Safe/replaced/texts"));
  const former = texts.map((name) => readFileSync(inProjects(`Safe/replaced/texts/${name}`), "utf8"));
  expect(former.sort()).toEqual(["one", "two"]);
  expect(await upload(".saved-cues.json", "null")).toBe(400);
});

/** Sends the first part of a new score, and no more. */
async function beginUpload({ address, root }: typeof server) {
  // Written by hand because the request has to stay unfinished: it announces 100000 bytes and
  // sends far fewer, so the server keeps waiting for the rest.
  const head = [
    "POST /api/project/Tide/file HTTP/1.1",
    "Host: localhost",
    "Content-Type: multipart/form-data; boundary=b",
    "Content-Length: 100000",
    "",
    '--b\r\nContent-Disposition: form-data; name="path"\r\n\r\nscore.svg',
    '--b\r\nContent-Disposition: form-data; name="file"; filename="score.svg"\r\n\r\n<svg>half',
  ].join("\r\n");
  const folder = join(root, "projects/Tide");
  const hidden = () => readdirSync(folder).filter((name) => name.startsWith("."));
  const socket = connect(Number(new URL(address).port), "127.0.0.1", () => socket.write(head));
  // The hidden file shows that the server has begun to store the upload. Breaking off sooner might
  // test nothing.
  await vi.waitFor(() => expect(hidden()).toHaveLength(1));
  return { socket, hidden };
}

test("an upload that breaks off leaves nothing and replaces nothing", async () => {
  const { socket, hidden } = await beginUpload(server);
  socket.destroy();
  await vi.waitFor(() => expect(hidden()).toEqual([]));
  // Something between page and server may end the request in order, though not the form.
  const half = '--b\r\nContent-Disposition: form-data; name="file"; filename="score.svg"\r\n\r\n<svg>half';
  // This request is complete as far as HTTP goes, but the closing boundary of the form is missing.
  // Only the form's own end can tell that the file is cut short.
  const type = { "content-type": "multipart/form-data; boundary=b" };
  expect(await server.post("/api/project/Tide/file", half, type)).toEqual({
    status: 400,
    body: { ok: false, error: "The upload broke off. Nothing was changed." },
  });
  expect(hidden()).toEqual([]);
  expect(readFileSync(inProjects("Tide/score.svg"), "utf8")).toBe("<svg/>");
});

test("nor does one that the server's end breaks off", async () => {
  const ending = await serverForTests({ "projects/Tide/score.svg": "<svg/>" });
  const { hidden } = await beginUpload(ending);
  // Here nothing is waited for afterwards: once closing is done, the half file must be gone
  // already.
  await ending.close();
  expect(hidden()).toEqual([]);
  // `close` leaves the folder in place, which the check above needs, so it is removed by hand.
  rmSync(ending.root, { recursive: true });
});

test("projects made inside the program's folder move out, but never over another", async () => {
  const before = await server.get("/api/migratable-projects");
  // "Tide" exists on both sides and is reported as colliding, while "demo-one" is not offered for
  // moving at all.
  expect(before.body).toEqual({
    userProjectsDir: join(server.root, "projects"),
    projects: [
      { name: "Old piece", collides: false },
      { name: "Tide", collides: true },
    ],
  });
  expect((await server.host.post("/api/migrate-projects", {})).body).toMatchObject({
    moved: ["Old piece"],
    skipped: [{ name: "Tide", reason: expect.stringMatching("already") }],
  });
  expect(readFileSync(inProjects("Old piece/score.svg"), "utf8")).toBe("<svg>old</svg>");
  // This is still the user's own score; the demo's reads "another".
  expect(readFileSync(inProjects("Tide/score.svg"), "utf8")).toBe("<svg/>");
  expect(existsSync(join(server.root, "demos/Old piece"))).toBe(false);
  expect(existsSync(join(server.root, "demos/demo-one"))).toBe(true);
});
