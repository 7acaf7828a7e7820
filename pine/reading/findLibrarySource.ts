import { resolveBuiltinLibrarySource } from '#pine/runtime/libraries.ts'
import { readScriptDeclarationTitle } from './declarationTitle.ts'

interface SavedLibrary {
  title: string
  code: string
}

/**
 * The library that an import such as "someone/MyTools/1" means: the last segment that one answers to decides. A saved
 * library answers to its title, and also to the name that its text declares. That name comes after the shipped libraries,
 * or a renamed copy of one would take its place in every script.
 */
export function findLibrarySource(path: string, saved: readonly SavedLibrary[]): string | undefined {
  const segments = path.trim().split('/')
  const findBy = (nameOf: (library: SavedLibrary) => string | null) =>
    segments.map((segment) => saved.find((library) => nameOf(library) === segment)?.code).findLast(Boolean)
  return (
    findBy(({ title }) => title) ??
    resolveBuiltinLibrarySource(path) ??
    findBy(({ code }) => readScriptDeclarationTitle(code))
  )
}
