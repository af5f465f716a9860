// A browser takes long to open its audio, and the page stands still meanwhile: here the program is still on its way.
// It takes this context over.
globalThis.earlyAudio = new AudioContext();
