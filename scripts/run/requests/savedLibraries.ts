import { resolveBuiltinLibrarySource } from '#pine/runtime/libraries.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { resolveScriptImports } from '#scripts/runtime/pool/prepareScriptExecutionConfig.ts'

const LIBRARY_DECLARATION = /^[ \t]*library\s*\(/m

/** The sources of the libraries that a script imports, and of theirs, by path. Throws when they exceed a run's limits. */
export function librariesOf(code: string): Map<string, string> {
  return resolveScriptImports(code, (path) => savedLibrarySource(path) ?? resolveBuiltinLibrarySource(path))
}

/** The last segment of the path that is the title of a saved library decides, as in "someone/MyTools/1". */
function savedLibrarySource(path: string): string | undefined {
  const { savedScripts } = useScriptStore.getState()
  const sourceOf = (segment: string) =>
    savedScripts.find(({ title, code }) => title === segment && LIBRARY_DECLARATION.test(code))?.code
  return path.trim().split('/').map(sourceOf).findLast(Boolean)
}
