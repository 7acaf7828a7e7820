/*
 * Drives the mention menu in a browser through a small text field that passes its events to the
 * hook. The field keeps just the question and hands over an empty list of mentions, so the tests
 * see the text and the options but not which mentions were reported. The options' names are joined
 * by commas in an output element, which has the role "status", and the tests wait for its text
 * before they go on. Language and watchlist are set before each render.
 */
import { useState } from 'react'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { useAgentPolicy } from '#agent/service/agentPolicy.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import type { AgentCapabilities } from '#packages/core/agent/AgentCapabilities.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import type { SavedScript } from '#scripts/library/SavedScript.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { useComposerMentions } from './useComposerMentions.ts'

const stockOf = (name: string, code: string): StockInfo => ({
  name,
  code,
  market: 'SH',
  type: 'stock',
  instrumentId: `cn.stock.sse.${code}`,
})

function Field() {
  const [question, setQuestion] = useState('')
  // The element is kept as state, not in a ref, so that mounting it causes a render in which the
  // hook receives it.
  const [input, setInput] = useState<HTMLTextAreaElement | null>(null)
  const composer = useComposerMentions({ question, mentions: [], input, onChange: setQuestion })
  // The button prevents the mouse-down so that the field keeps the focus. A blur would clear the
  // caret and hide the menu without `onClose` having been tested.
  return (
    <>
      <textarea
        {...composer.inputProps}
        ref={setInput}
        value={question}
        onChange={({ target }) => setQuestion(target.value)}
        onKeyDown={(event) => composer.onKeyDown(event)}
      />
      <button onMouseDown={(event) => event.preventDefault()} onClick={() => composer.menu?.onClose()}>
        Close
      </button>
      <output>{composer.menu?.options.map(({ mention }) => mention.name).join()}</output>
    </>
  )
}

test('a name that an input method has completed without a key is searched, and the chosen one takes its place', async () => {
  await speak('zh-CN')
  useAppStore.setState({ watchlist: [stockOf('岚川酒业', '600519'), stockOf('璟洲银行', '600000')] })
  await render(<Field />)
  const field = page.getByRole('textbox')
  await field.click()
  // This inserts text with an input event but no key events, as an input method does. Typing by
  // keyboard would let the key-up handler read the caret and hide a missing input handler.
  document.execCommand('insertText', false, '@璟洲')
  await expect.element(page.getByRole('status')).toHaveTextContent(/^璟洲银行$/)
  await userEvent.keyboard('{Enter}')
  await expect.element(field).toHaveValue('@璟洲银行 ')
})

test('the user’s own scripts are found in either Chinese script', async () => {
  await speak('zh-TW')
  useAppStore.setState({ watchlist: [] })
  // Scripts are offered only with this feature, and only those that have a `cloudId`.
  useAgentPolicy.setState({ policy: { features: { memberData: true } } as unknown as AgentCapabilities })
  useScriptStore.setState({ savedScripts: [{ id: 'own', cloudId: 'own', title: '均線策略' }] as SavedScript[] })
  await render(<Field />)
  await page.getByRole('textbox').click()
  document.execCommand('insertText', false, '@均线')
  await expect.element(page.getByRole('status')).toHaveTextContent(/^均線策略$/)
})

test('the key after a choice in the middle of a text writes behind the name', async () => {
  await speak('zh-CN')
  useAppStore.setState({ watchlist: [stockOf('璟洲银行', '600000')] })
  await render(<Field />)
  const field = page.getByRole('textbox')
  const input = field.element() as HTMLTextAreaElement
  await field.click()
  document.execCommand('insertText', false, ' 涨了')
  // The caret goes before the existing text, so the query ends at the caret and not at the end of
  // the question.
  input.setSelectionRange(0, 0)
  document.execCommand('insertText', false, '@璟洲')
  await expect.element(page.getByRole('status')).toHaveTextContent(/^璟洲银行$/)
  // The event and the next insertion run in one go, with no wait between them. Were the new text
  // and caret rendered later, "又" would land in the old text. The space already there is reused,
  // so just one follows the name.
  input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }))
  document.execCommand('insertText', false, '又')
  await expect.element(field).toHaveValue('@璟洲银行 又涨了')
})

test('a menu that was closed opens again for the next "@" at its place, with the first option chosen', async () => {
  await speak('zh-CN')
  useAppStore.setState({ watchlist: [stockOf('岚川酒业', '600519'), stockOf('璟洲银行', '600000')] })
  await render(<Field />)
  const field = page.getByRole('textbox')
  const options = page.getByRole('status')
  await field.click()
  await userEvent.keyboard('@')
  await expect.element(options).toHaveTextContent(/^岚川酒业,璟洲银行$/)
  await userEvent.keyboard('{ArrowDown}')
  // Two things are now remembered for the "@" at offset 0: that its menu was closed and that the
  // second row was chosen.
  await page.getByRole('button', { name: 'Close' }).click()
  await expect.element(options).toHaveTextContent(/^$/)
  // Without an "@" no query is found, which makes the hook forget both. Otherwise the new "@" at
  // offset 0 would stay without a menu, or Enter would pick the second row.
  await userEvent.clear(field)
  await userEvent.keyboard('@')
  await expect.element(options).toHaveTextContent(/^岚川酒业,璟洲银行$/)
  await userEvent.keyboard('{Enter}')
  await expect.element(field).toHaveValue('@岚川酒业 ')
})

test('the chosen one stays chosen when an answer puts others before it', async () => {
  await speak('zh-CN')
  const [first, chosen] = [stockOf('岚川酒业', '600519'), stockOf('璟洲银行', '600000')]
  useAppStore.setState({ watchlist: [first, chosen] })
  await render(<Field />)
  await page.getByRole('textbox').click()
  await userEvent.keyboard('@')
  await expect.element(page.getByRole('status')).toHaveTextContent(/^岚川酒业,璟洲银行$/)
  await userEvent.keyboard('{ArrowDown}')
  // The new first entry moves the chosen one from index 1 to 2. Had the hook kept the index, Enter
  // would pick 岚川酒业.
  useAppStore.setState({ watchlist: [stockOf('晴港电力', '600011'), first, chosen] })
  await expect.element(page.getByRole('status')).toHaveTextContent(/^晴港电力/)
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('textbox')).toHaveValue('@璟洲银行 ')
})
