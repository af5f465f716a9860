/** What the last call follows; the score calls again when its cue has changed. */
const followed = new Map();

/**
 * `ext(fn:dome.watch, bird:swift)`: tells where a bird is in the dome, as `swift.azimuth` and `swift.elevation`, in
 * degrees. Any cue can follow them.
 */
export function watch({ paramBus, bird }) {
  const tell = () => {
    // Its path fills the dome, so that x and y run from one side of the horizon to the other.
    const [right, down] = ["x", "y"].map((side) => 2 * paramBus.get(`${bird}.${side}`) - 1);
    const { azi, elev } = window.velmoraSpatial.mapToSpatial("dome", right, down, 1);
    paramBus.set(`${bird}.azimuth`, azi);
    paramBus.set(`${bird}.elevation`, elev);
  };
  followed.get(bird)?.();
  followed.set(bird, paramBus.subscribe(`${bird}.y`, tell));
}
