/*
 * Checks which source an import path leads to, among the user's saved scripts, the installed ones
 * and those that are shipped, and which imports count as the user's alone. The libraries are put
 * into the shared script store in two steps, so the order of the checks matters, and the earlier
 * state is put back at the end.
 */
import { expect, onTestFinished, test } from 'vitest'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { ownLibrariesOf, importedSource } from './savedLibraries.ts'

test('a library is the own or an installed one by its title, and neither is there for others', () => {
  const before = useScriptStore.getState()
  onTestFinished(() => useScriptStore.setState(before, true))
  const library = (name: string, code: string, title = name) =>
    ({ title, code: `library("${name}")\n${code}` }) as never
  useScriptStore.setState({
    savedScripts: [
      library('Tools', 'export own(float x) => x'),
      // Others would get the shipped one of that name.
      library('SignalUtils', 'export own(float x) => x'),
    ],
    strategyLibrary: [
      library('Tools', 'export other(float x) => x'),
      library('Shared', 'export twice(float x) => 2 * x'),
    ],
  })
  // Both lists have a library of this title, and the saved one wins.
  expect(importedSource('me/Tools/1')).toContain('own')
  expect(importedSource('someone/Shared/2')).toContain('twice')
  useScriptStore.setState(({ savedScripts }) => ({
    savedScripts: [
      ...savedScripts,
      library('Declared', 'export named(float x) => x', 'Renamed'),
      library('MathUtils', 'export copied(float x) => x', 'My copy'),
    ],
  }))
  // The same library is found by its title and by the name that it declares.
  expect([importedSource('me/Renamed/1'), importedSource('me/Declared/1')]).toEqual(
    Array.from({ length: 2 }, () => expect.stringContaining('named')),
  )
  expect(importedSource('someone/MathUtils/1')).not.toContain('copied')
  const paths = ['me/Tools/1', 'someone/Shared/2', 'me/SignalUtils/1', 'someone/MathUtils/1']
  const code = paths.map((path, index) => `import ${path} as l${index}`).join('\n')
  // Only the path that leads to the shipped source is left out. `SignalUtils` stays, since its
  // source differs from the shipped one of that name.
  expect(ownLibrariesOf(code)).toEqual(['me/Tools/1', 'someone/Shared/2', 'me/SignalUtils/1'])
})
