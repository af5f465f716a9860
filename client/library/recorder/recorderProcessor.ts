/** Runs on the audio thread. What it says last, when it is told to stop, is "end". */
const WORKLET_PROCESSOR_CODE = `
registerProcessor("recorder-processor", class RecorderProcessor extends AudioWorkletProcessor {
  constructor() {
    super();
    this.isRecording = true;
    this.port.onmessage = ({ data }) => {
      if (data.command !== "stop") return;
      this.isRecording = false;
      this.port.postMessage({ type: "end" });
    };
  }
  process([input]) {
    if (!this.isRecording) return false;
    if (input.length > 0) {
      const data = input.map((samples) => samples.slice());
      this.port.postMessage({ type: "samples", data }, data.map(({ buffer }) => buffer));
    }
    return true;
  }
});`;

let address: string | undefined;

/** Each audio context loads it for itself, from one address. */
export function getWorkletBlobUrl(): string {
  address ??= URL.createObjectURL(new Blob([WORKLET_PROCESSOR_CODE], { type: "text/javascript" }));
  return address;
}

export type ProcessorMessage =
  { readonly type: "samples"; readonly data: readonly Float32Array[] } | { readonly type: "end" };
