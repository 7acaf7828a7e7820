import { expect, onTestFinished, test } from 'vitest'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { ownLibrariesOf, savedLibrarySource } from './savedLibraries.ts'

test('a library is the own or an installed one by its title, and neither is there for others', () => {
  const before = useScriptStore.getState()
  onTestFinished(() => useScriptStore.setState(before, true))
  const library = (title: string, code: string) => ({ title, code: `library("${title}")\n${code}` }) as never
  useScriptStore.setState({
    savedScripts: [library('Tools', 'export own(float x) => x')],
    strategyLibrary: [
      library('Tools', 'export other(float x) => x'),
      library('Shared', 'export twice(float x) => 2 * x'),
    ],
  })
  expect(savedLibrarySource('me/Tools/1')).toContain('own')
  expect(savedLibrarySource('someone/Shared/2')).toContain('twice')
  const code =
    'import me/Tools/1 as t\nimport someone/Shared/2 as s\nimport someone/MathUtils/1 as m\nplot(t.own(close))'
  expect(ownLibrariesOf(code)).toEqual(['me/Tools/1', 'someone/Shared/2'])
})
