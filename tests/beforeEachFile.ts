// As on the page, so that the tests run in its oldest browsers as well.
import "../client/core/olderBrowsers.ts";
import { vi } from "vitest";

/** What is waited for may come late on a busy machine, unless a test says by when it must be there. */
const PATIENCE_MS = 20_000;

const { waitFor } = vi;
vi.waitFor = (callback, options = PATIENCE_MS) => waitFor(callback, options);

// The tests of one file have left there what their page had not said when it went.
globalThis.localStorage?.clear();
globalThis.sessionStorage?.clear();
