import { fileURLToPath } from "node:url";
import { expect, test } from "vitest";
import { startServer } from "./startServer.ts";

test("two servers live side by side and end when closed", async () => {
  const folder = (path: string) => fileURLToPath(new URL(path, import.meta.url));
  const options = {
    port: 0,
    publicDir: folder("../public"),
    projectsDir: folder("../none"),
    demosDir: folder("../scores"),
  };
  const [one, two] = await Promise.all([startServer(options), startServer(options)]);
  expect(one.port).not.toBe(two.port);
  const icon = await fetch(`http://127.0.0.1:${two.port}/favicon.svg`);
  expect(icon.headers.get("content-type")).toMatch("image/svg+xml");
  await Promise.all([one.close(), two.close()]);
  await expect(fetch(`http://127.0.0.1:${one.port}/favicon.svg`)).rejects.toThrow();
});
