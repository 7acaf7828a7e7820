import { expect, test } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { StrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { openWorkspace } from '#state/workspace/workspace.testing.ts'
import { setStudioCode } from './studioCommands.ts'
import { useEditorChecks } from './useEditorChecks.ts'

test("the functions of the user's own libraries are known, and others are marked", async () => {
  await openWorkspace()
  const code = '//@version=5\nlibrary("Tools")\nexport twice(x) => x * 2'
  StrategyCatalog.addScript({ title: 'Tools', code, kind: 'indicator' })
  setStudioCode('import me/Tools/1 as tools\nplot(tools.twice(close))\nplot(ta.misspelt(close))')
  const { result } = await renderHook(useEditorChecks)
  const marked = () => result.current.compatibility?.unsupported.map(({ name }) => name)
  await expect.poll(marked).toEqual(['ta.misspelt'])
})
