import { svgElement } from "../../ui/svgElement.ts";

export type KeptPictures = ReturnType<typeof keepPictures>;

interface Picture {
  readonly name: string;
  readonly image: SVGImageElement;
  readonly address: string;
  /** Rejects when the browser cannot show it. */
  readonly isThere: Promise<unknown>;
}

/** The last picture of each piece of a score. To read one takes a tablet long, and after a change most look as before. */
export function keepPictures() {
  const pictures: Picture[] = [];
  return {
    /** The picture that the text draws, for the piece of this number. */
    pictureOf(piece: number, text: string): Picture {
      const name = `${text.length} ${hash(text)}`;
      const known = pictures[piece];
      if (known?.name === name) return known;
      if (known) URL.revokeObjectURL(known.address);
      const picture = makePicture(name, text);
      pictures[piece] = picture;
      return picture;
    },

    forget(): void {
      for (const { address } of pictures.splice(0)) URL.revokeObjectURL(address);
    },
  };
}

function makePicture(name: string, text: string): Picture {
  const address = URL.createObjectURL(new Blob([text], { type: "image/svg+xml" }));
  const image = svgElement("image", { preserveAspectRatio: "none" });
  const isThere = new Promise((resolve, reject) => {
    image.onload = resolve;
    image.onerror = () => reject(new Error("A part of the drawing cannot be shown as a picture"));
  });
  image.setAttribute("href", address);
  return { name, image, address, isThere };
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
