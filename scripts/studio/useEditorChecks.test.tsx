/*
 * Runs the editor's checks as a hook against the real script store, and expects a library saved
 * later to change what they report without any edit to the text.
 */
import { expect, test } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { StrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { openWorkspace } from '#state/workspace/workspace.testing.ts'
import { setStudioCode } from './studioCommands.ts'
import { useEditorChecks } from './useEditorChecks.ts'

const LIBRARY = '//@version=5\nlibrary("Tools")\nexport twice(x) => x * 2\nexport fourfold(x) => twice(twice(x))'

// The second case appends the misspelt call to the library's last function, so its own exports
// must be known there too.
test.each([
  {
    name: 'a script that imports it',
    code: 'import me/Tools/1 as tools\nplot(tools.twice(close))\nplot(ta.misspelt(close))',
  },
  { name: 'the library itself', code: `${LIBRARY} + ta.misspelt(x)` },
])("the functions of the user's own library are known in $name, and others are marked", async ({ code }) => {
  await openWorkspace()
  setStudioCode(code)
  const { result } = await renderHook(useEditorChecks)
  const marked = () => result.current.compatibility?.unsupported.map(({ name }) => name)
  // Only asks that the misspelt call is among the marked names, since the library isn't saved yet
  // and its functions may be marked as well.
  await expect.poll(marked).toContain('ta.misspelt')
  StrategyCatalog.addScript({ title: 'Tools', code: LIBRARY, kind: 'indicator' })
  await expect.poll(marked).toEqual(['ta.misspelt'])
})
