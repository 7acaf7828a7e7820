/*
 * Renders two components in a browser, changes quotes in the store, and checks from a shared log
 * which of them rendered again.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { ingestSnapshotQuote } from './quotesStore.ts'
import { useQuote, useQuotes } from './useQuote.ts'

test('a component renders again only for the instruments that it shows', async () => {
  const renders: string[] = []
  function One() {
    renders.push('one')
    return <p>one {useQuote('AAPL')?.price}</p>
  }
  function List() {
    renders.push('list')
    return <p>list {useQuotes([{ code: '600519', market: 'SH' }])['600519.SH']?.price}</p>
  }
  const screen = await render(
    <>
      <One />
      <List />
    </>,
  )
  ingestSnapshotQuote('600519.SH', { price: 5 })
  await expect.element(screen.getByText('list 5')).toBeVisible()
  // Neither component shows this instrument. Waiting for the later AAPL price gives a needless
  // render time to reach the log before it is compared.
  ingestSnapshotQuote('EUR/USD', { price: 1 })
  ingestSnapshotQuote('AAPL', { price: 7 })
  await expect.element(screen.getByText('one 7')).toBeVisible()
  expect(renders).toEqual(['one', 'list', 'list', 'one'])
})
