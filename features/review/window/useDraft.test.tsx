/*
 * Runs `useDraft` through typing, a newly arrived saved text and leaving the field, in this order,
 * to see that neither side's lines are lost.
 */
import { expect, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { useDraft } from './useDraft.ts'

test('a long text that is being typed joins the lines that arrive meanwhile', async () => {
  const save = vi.fn()
  const useText = (props?: { saved: string }) => useDraft(props!.saved, save, { savesInPauses: true })
  const { act, rerender, result } = await renderHook(useText, { initialProps: { saved: 'first' } })
  const target = { value: 'first\ntyped' } as HTMLTextAreaElement
  await act(() => result.current.onChange({ target }))
  await rerender({ saved: 'first\ntheirs' })
  await act(() => result.current.onBlur())
  // The draft was begun from 'first', so 'typed' counts as the user's own line.
  expect(save.mock.calls).toEqual([['first\ntheirs\ntyped']])
})
