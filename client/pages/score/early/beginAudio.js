// To open its audio takes a browser long: here, the program is still on its way. It takes this context over.
globalThis.earlyAudio = new AudioContext();
