import type { ComponentProps } from 'react'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { speak } from '#app/i18n/speak.testing.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { openWorkspace } from '#state/workspace/workspace.testing.ts'
import { CodeEditorModal } from './CodeEditorModal.tsx'

test('an editor that has loaded takes the focus, but not from a name that is being typed', async () => {
  await Promise.all([speak('en'), openWorkspace()])
  useScriptStore.setState({ scriptSidebarVisible: true })
  const editorRef = { current: { focus: vi.fn(), getModel: () => null } }
  // Carries just the fields this test needs, hence the cast. Both calls share one `editorRef`, so
  // only `editorReady` differs between renders.
  const modalOf = (editorReady: boolean) => {
    const editor = { editorRef, editorReady, cursorPos: { line: 1, col: 1 } }
    const props = { editor, files: {}, onClose() {} } as unknown as ComponentProps<typeof CodeEditorModal>
    return <CodeEditorModal {...props} />
  }
  const { rerender } = await render(modalOf(false))
  // Mounting may already have focused the editor; only calls from here on count.
  editorRef.current.focus.mockClear()
  await page.getByRole('button', { name: 'New folder' }).click()
  await userEvent.keyboard('Half')
  await rerender(modalOf(true))
  expect(editorRef.current.focus).not.toHaveBeenCalled()

  await userEvent.keyboard(' a name{Enter}')
  await expect.element(page.getByRole('group', { name: 'Half a name' })).toBeVisible()
  // The focus effect runs again only when `editorReady` changes, so it has to go back to false
  // first.
  await rerender(modalOf(false))
  await rerender(modalOf(true))
  expect(editorRef.current.focus).toHaveBeenCalled()
})
