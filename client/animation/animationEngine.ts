import { engine } from "animejs";

// Paused with its document, the engine can stay suspended: animations then play once and freeze.
engine.pauseOnDocumentHidden = false;
