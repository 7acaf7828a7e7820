import { findLibrarySource } from '#pine/reading/findLibrarySource.ts'
import { resolveBuiltinLibrarySource, stripLibraryExportSyntax } from '#pine/runtime/libraries.ts'
import type { ScriptFields } from '#scripts/library/store/ScriptState.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { resolveScriptImports } from '#scripts/runtime/pool/prepareScriptExecutionConfig.ts'

const LIBRARY_DECLARATION = /^[ \t]*library\s*\(/m

/** The sources of the libraries that a script imports, and of theirs, by path. Throws when they exceed a run's limits. */
export function librariesOf(code: string): Map<string, string> {
  return resolveScriptImports(code, importedSource)
}

function isLibrary({ code }: { code: string }): boolean {
  return LIBRARY_DECLARATION.test(code)
}

/** The parser passes over exported functions, so a library is checked in the form that an import gives it. */
export function checkableSourceOf(code: string): string {
  return isLibrary({ code }) ? stripLibraryExportSyntax(code) : code
}

/**
 * The libraries that a script imports and that nobody else has, so that it would do something else for others. One that
 * bears the name of a shipped library is among them.
 */
export function ownLibrariesOf(code: string): string[] {
  return [...librariesOf(code)]
    .filter(([path, source]) => source !== resolveBuiltinLibrarySource(path))
    .map(([path]) => path)
}

type LibraryLists = Pick<ScriptFields, 'savedScripts' | 'strategyLibrary'>

/** All that scripts can import beside the shipped ones. The user's own come before installed ones. */
export function importableLibraries({ savedScripts, strategyLibrary }: LibraryLists) {
  return [...savedScripts, ...strategyLibrary].filter(isLibrary)
}

export function importedSource(path: string): string | undefined {
  return findLibrarySource(path, importableLibraries(useScriptStore.getState()))
}
