/*
 * Runs the part filter on small drawings in a real browser, since zoom and fit depend on measured
 * boxes. Mounting goes through the same steps as a newly drawn score: scan the layers, take the
 * part that goes with the performer's name and fit it, then dim the others. The tests read the
 * outcome from the layers' inline opacity, the zoom and pan in the shared geometry, and the
 * preferences section. That state outlives a test, so storage, duration, zoom and name are set
 * anew before each.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { geometry } from "../state/geometry.ts";
import { identity } from "../state/identity.ts";
import { ownTransport, transport } from "../state/transport.ts";
import {
  applyIdentityPart,
  applyLayerFilter,
  buildLayerFilterSection,
  saveLayerFilterFromForm,
  scanLayers,
} from "./layerFilter.ts";
import { initScoreZoom, setZoom } from "./scoreZoom.ts";

vi.mock("./placeScore.ts", () => ({ placeScore: () => {} }));

beforeEach(() => {
  localStorage.clear();
  ownTransport.duration = 600_000;
  setZoom(1, { pan: 0 });
  identity.localClientName = "cello";
});

const mount = (...layers: string[]) => mountStaves(100, ...layers);

/** Of this height each, the last at the lower edge of a drawing that is 600 px high. */
function mountStaves(height: number, ...layers: string[]): void {
  const groups = layers.map((id, index) => {
    // Two staves 100 px high start at 250 and 500, so the last one ends at 600.
    const y = ((600 - height) * (index + 1)) / layers.length;
    return `<g id="${id}"><rect y="${y}" width="900" height="${height}"/></g>`;
  });
  document.body.innerHTML = `<form></form><svg style="position:fixed;inset:0" width="900" height="600">${groups.join("")}</svg>`;
  scanLayers(document.querySelector("svg")!);
  applyIdentityPart(undefined, { fit: true });
  applyLayerFilter();
}

const opacities = () =>
  Array.from(document.querySelectorAll<SVGGElement>("svg > g"), ({ style }) => style.opacity);

test("a performer's own part stands out, until they choose for themselves", () => {
  mount("Violin", "Cello");
  expect(opacities()).toEqual(["0.25", ""]);

  // The form starts with Cello, taken from the name. Choosing all parts differs from that, so it
  // is stored, and the second mount reads it instead of following the name.
  const form = document.querySelector("form")!;
  form.append(buildLayerFilterSection());
  form.querySelector("select")!.value = "";
  saveLayerFilterFromForm(form, "");
  mount("Violin", "Cello");
  expect(opacities()).toEqual(["", ""]);
});

test.each([100, 40, 10])("in a slow piece, a staff %i px high is in sight, and large enough", (height) => {
  // An hour of music moves so slowly that seeing ahead sets no limit here. What remains is a third
  // of the window's shorter side per staff, and 8 at most: with a shorter side of 600 px, a staff
  // of 100 gets zoom 2, and one of 10 would get 20 but stops at 8.
  ownTransport.duration = 3_600_000;
  mountStaves(height, "Violin", "Cello");
  const { scoreZoom: zoom, scoreZoomPan: pan } = geometry;
  expect(zoom).toBeCloseTo(Math.min(8, Math.min(innerWidth, innerHeight) / 3 / height), 2);
  // 300 is half the drawing's height, scaled about the middle of the window.
  const lowerEdge = innerHeight / 2 + 300 * zoom + pan;
  expect(lowerEdge).toBeLessThanOrEqual(innerHeight + 0.01);
  expect(lowerEdge - height * zoom).toBeGreaterThan(0);
});

test("what the page has fitted by itself is fitted anew the next time, and a performer's own zoom stays", () => {
  const zoomAfterReload = () => {
    initScoreZoom();
    return geometry.scoreZoom;
  };
  // This fit is not persisted, so reading the stored zoom again gives 1.
  mount("Violin", "Cello");
  expect(zoomAfterReload()).toBe(1);
  setZoom(1.5);
  mount("Violin", "Cello");
  expect(zoomAfterReload()).toBe(1.5);
});

test("a part is no larger than one can play from, and what all go by does not stand back", () => {
  const ahead = () => {
    // With placeScore mocked the measured box stays unscaled, so the zoom is multiplied in.
    const width = document.querySelector("svg")!.getBoundingClientRect().width * geometry.scoreZoom;
    return (innerWidth * (1 - geometry.playheadOffsetRatio)) / (width / (transport.duration / 1000));
  };
  // 900 px in 40 s are 22.5 px a second, so five seconds take 112.5 px times the zoom.
  ownTransport.duration = 40_000;
  mountStaves(50, "Violin", "Cello");
  expect(geometry.scoreZoom).toBeGreaterThan(1);
  expect(ahead()).toBeCloseTo(5);
  // Where no more is in sight, the score stays as large as it is.
  setZoom(1, { pan: 0 });
  // Now five seconds would take 1,125 px even at zoom 1, but fitPart does not go below 1.
  ownTransport.duration = 4000;
  mount("Violin", "Cello");
  expect(geometry.scoreZoom).toBe(1);
  expect(geometry.scoreZoomPan).toBeCloseTo(0);

  // Only the Violin stands back: its cue turns nothing but itself, while a rehearsal mark and a
  // pause concern everybody.
  document.body.innerHTML = `<svg><g id="Violin"><rect data-velmora="rotate(dur:2)"/></g><g id="Cello"/>
    <g id="Marks"><path id="rehearsal_A"/></g><g id="Form"><rect data-velmora="osc(addr:a) pause(3)"/></g></svg>`;
  scanLayers(document.querySelector("svg")!);
  applyIdentityPart();
  applyLayerFilter();
  expect(opacities()).toEqual(["0.25", "", "", ""]);
});

test("a drawing of one layer has no parts", () => {
  mount("Cello");
  expect(opacities()).toEqual([""]);
  expect(buildLayerFilterSection().textContent).toMatch(/has no parts/);
});

test("layers are known by the names that composers gave them, whatever the program made of these", () => {
  // The layers sit in a group inside a switch, beside a foreignObject. The last id stands for a
  // name with a bracket, which marks a cue, so it is missing from the options.
  document.body.innerHTML = `<form></form><svg><switch><foreignObject/><g><g id="Fl_xF6_te_x20_1"/>
    <g id="Bass-1" serif:id="Bass 1"/><g id="b" data-name="Große Trommel"/><g id="osc_x28_a_x29_"/></g></switch></svg>`;
  scanLayers(document.querySelector("svg")!);
  const names = Array.from(buildLayerFilterSection().querySelectorAll("option"), ({ text }) => text);
  expect(names).toEqual(["All parts", "Flöte 1", "Bass 1", "Große Trommel"]);
});

test("a layer that is pinned is a part like the others", () => {
  mount("Violin", "Cello");
  const pin = document.createElementNS("http://www.w3.org/2000/svg", "g");
  pin.classList.add("pin-wrapper");
  const layer = document.getElementById("Violin")!;
  // The wrapper takes the layer's place, so the parts keep their order, and the scan must look
  // inside it.
  layer.replaceWith(pin);
  pin.append(layer);
  scanLayers(document.querySelector("svg")!);
  expect(buildLayerFilterSection().textContent).toMatch(/Violin.*Cello/);
});
