/*
 * Puts the annotation functions within reach of scripts and the console, as velmoraAnnotations
 * and, for one of them, as toggleAnnotations as well. Many are functions of other modules handed
 * on unchanged; the wrappers fill in an argument, copy a list or put a removal into a batch. No
 * state is kept here.
 */
import { publish } from "../core/pageGlobals.ts";
import { setAllWaveformLabelsVisible } from "../sound/displays/waveform.ts";
import { exportAnnotationsJSON, importAnnotationsJSON } from "./annotationFiles.ts";
import { annotations } from "./annotations.ts";
import { audioObjects } from "./audioObjects/audioObjects.ts";
import { setEditMode } from "./editMode.ts";
import { setDrawMode, toggleDrawMode } from "./ink/tools.ts";
import { dropMarker, getMarkers, getMarkersVisible, toggleMarkersVisibility } from "./markers/markers.ts";
import { setShareDefault } from "./newScope.ts";
import { setAnnotationsEnabled } from "./showContributions.ts";
import { executeTrigger } from "./triggers/playTrigger.ts";

const getTriggers = () => annotations.items().filter((item) => item.kind === "trigger");

/** What project scripts and the console do with contributions. */
publish({
  toggleAnnotations: setAnnotationsEnabled,
  velmoraAnnotations: {
    setEnabled: setAnnotationsEnabled,
    setMode: (isOn: boolean) => setEditMode(isOn, "annotation"),
    setAudioMode: (isOn: boolean) => setEditMode(isOn, "audio"),
    setShareDefault,
    // The spread makes a new array, so a script may sort or empty it without touching the list.
    // The items in it are not copied.
    list: () => [...annotations.items()],
    delete: (id: string) => annotations.batch(() => annotations.remove(id)),
    listAudioObjects: () => [...audioObjects.items()],
    deleteAudioObject: (id: string) => audioObjects.batch(() => audioObjects.remove(id)),
    getTriggers,
    exportAnnotationsJSON,
    importAnnotationsJSON,
    // An id of another kind of annotation, or of none, does nothing. The caller gets no result to
    // wait for.
    executeTriggerById(id: string) {
      const note = getTriggers().find((item) => item.id === id);
      if (note) void executeTrigger(note);
    },
    dropMarker,
    getMarkers,
    toggleMarkers: toggleMarkersVisibility,
    markersVisible: getMarkersVisible,
    toggleDrawMode,
    setDrawMode,
    setAllWaveformLabelsVisible,
  },
});
