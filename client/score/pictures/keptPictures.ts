import { svgElement } from "../../ui/svgElement.ts";

export type KeptPictures = ReturnType<typeof keepPictures>;

interface Picture {
  readonly image: SVGImageElement;
  readonly address: string;
  /** Rejects when the browser cannot show it. */
  readonly isThere: Promise<unknown>;
}

/**
 * Pictures by what they show. To read one takes a tablet long, and after a change most pieces of a score look as before.
 */
export function keepPictures() {
  let pictures = new Map<string, Picture>();
  /** Those that have been asked for since the last `dropOthers`. */
  let used = new Map<string, Picture>();

  return {
    pictureOf(text: string): Picture {
      const key = `${text.length} ${hash(text)}`;
      const picture = pictures.get(key) ?? makePicture(text);
      pictures.set(key, picture);
      used.set(key, picture);
      return picture;
    },

    dropOthers(): void {
      for (const [key, { address }] of pictures) if (!used.has(key)) URL.revokeObjectURL(address);
      pictures = used;
      used = new Map();
    },
  };
}

function makePicture(text: string): Picture {
  const address = URL.createObjectURL(new Blob([text], { type: "image/svg+xml" }));
  const image = svgElement("image", { preserveAspectRatio: "none" });
  const isThere = new Promise((resolve, reject) => {
    image.onload = resolve;
    image.onerror = () => reject(new Error("A part of the drawing cannot be shown as a picture"));
  });
  image.setAttribute("href", address);
  return { image, address, isThere };
}

/** Of 53 bits: enough for a few dozen texts of one drawing. Browsers offer theirs to safe pages alone. */
function hash(text: string): number {
  let [low, high] = [0xdeadbeef, 0x41c6ce57];
  for (let at = 0; at < text.length; at++) {
    const code = text.charCodeAt(at);
    low = Math.imul(low ^ code, 2654435761);
    high = Math.imul(high ^ code, 1597334677);
  }
  return 2 ** 32 * ((high ^ (low >>> 16)) & 0x1fffff) + ((low ^ (high >>> 13)) >>> 0);
}
