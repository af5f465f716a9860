import { publish } from "../core/pageGlobals.ts";
import { project } from "../state/project.ts";

/** Script modules that a composer keeps in the project's `extensions/` folder; `ext()` cues call them by name. */
type Extension = Readonly<Record<string, unknown>>;
type ExtensionFunction = (context: object) => unknown;
/** Modules by their file's name. */
type Extensions = Record<string, Extension>;

const SCRIPT = ".js";

/** Every project opened since the page was loaded; only the open one's functions are found. */
const registry: Record<string, Extensions> = Object.create(null);
const loads = new Map<string, Promise<Extensions>>();
/** The projects that have any script, be it a broken one. */
const scripted = new Set<string>();

/** Loads a project's extensions, once for the page; what fails is logged and left out. */
export function loadProjectExtensions(name: string, importModule = importScript): Promise<Extensions> {
  const known = loads.get(name);
  if (known) {
    console.log(`[Extensions] Already loaded for "${name}"`);
    return known;
  }
  const extensions: Extensions = Object.create(null);
  registry[name] = extensions;
  const load = readExtensions(name, extensions, importModule).catch((error) => {
    console.error(`[Extensions] Error loading extensions for "${name}":`, error);
    return extensions;
  });
  loads.set(name, load);
  return load;
}

/** Whether scripts of the project run on this page, which only a reload of the whole page ends. */
export const hasExtensions = (name: string): boolean => scripted.has(name);

/** Forgets a project's extensions, so that the next load reads them anew. */
export function unloadProjectExtensions(name: string): void {
  delete registry[name];
  loads.delete(name);
  console.log(`[Extensions] Unloaded extensions for "${name}"`);
}

/** The function that "module.function" names in the open project, or null with a warning that says why. */
export function getExtensionFunction(path: string): ExtensionFunction | null {
  const found = findFunction(path);
  if (typeof found === "function") return found;
  console.warn(`[Extensions] ${found}`);
  return null;
}

/** Calls an extension's function; whatever goes wrong in it is logged and goes no further. */
export function callExtension(path: string, context: object = {}): unknown {
  console.log(`[Extensions] callExtension("${path}") with context:`, context);
  const call = getExtensionFunction(path);
  if (!call) {
    console.warn(`[Extensions] callExtension: function not found for "${path}"`);
    return undefined;
  }
  console.log("[Extensions] Found function, calling...");
  try {
    const result = call(context);
    console.log(`[Extensions] callExtension("${path}") returned:`, result);
    return result;
  } catch (error) {
    console.error(`[Extensions] Error calling ${path}:`, error);
    return undefined;
  }
}

const importScript = (address: string): Promise<Extension> => import(/* @vite-ignore */ address);

async function readExtensions(
  name: string,
  extensions: Extensions,
  importModule: typeof importScript,
): Promise<Extensions> {
  const encoded = encodeURIComponent(name);
  const response = await fetch(`/api/extensions/${encoded}`);
  if (response.status === 404) {
    console.log(`[Extensions] No extensions directory for "${name}"`);
    return extensions;
  }
  if (!response.ok) {
    console.warn(`[Extensions] Failed to list extensions: ${response.status}`);
    return extensions;
  }
  const files: unknown = await response.json();
  if (!Array.isArray(files) || files.length === 0) {
    console.log(`[Extensions] No extension files found for "${name}"`);
    return extensions;
  }
  console.log(`[Extensions] Loading ${files.length} extension(s) for "${name}":`, files);
  for (const file of files.map(String).filter((file) => file.endsWith(SCRIPT))) {
    scripted.add(name);
    const module = file.replace(SCRIPT, "");
    try {
      const address = `/scores/${encoded}/extensions/${encodeURIComponent(file)}`;
      extensions[module] = await importModule(address);
      console.log(`[Extensions] Loaded: ${module}`, Object.keys(extensions[module]));
    } catch (error) {
      console.error(`[Extensions] Failed to load ${module}:`, error);
    }
  }
  console.log(`[Extensions] Loaded for "${name}":`, Object.keys(extensions));
  return extensions;
}

/** The function, or what stands in its way. */
function findFunction(path: string): ExtensionFunction | string {
  const name = project.currentProject;
  if (!name) return "No project loaded";
  const extensions = registry[name];
  if (!extensions) return `No extensions loaded for "${name}"`;
  const dot = path.indexOf(".");
  if (dot < 0) return `Invalid function path: "${path}" (expected "module.function")`;
  const module = extensions[path.slice(0, dot)];
  if (!module) return `Module not found: "${path.slice(0, dot)}"`;
  const found = module[path.slice(dot + 1)];
  return typeof found === "function" ? (found as ExtensionFunction) : `Function not found: "${path}"`;
}

publish({
  _velmoraExtensions: registry,
  velmoraExtensions: {
    load: loadProjectExtensions,
    get: getExtensionFunction,
    call: callExtension,
    unload: unloadProjectExtensions,
    list: () => registry,
  },
});
console.log("[Extensions] Extension loader ready");
