import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { figuresIn } from '#agent/answers/blocks/blocks.testing.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import type { ScreenCatalog } from '#packages/core/screen/ScreenAnswer.ts'
import { ScreenFunnel } from './ScreenFunnel.tsx'
import type { ScreenView } from './screenViews.ts'

test('a search without a result tells what each condition has left, and goes on without one of them', async () => {
  await speak('en')
  const onLeaveOut = vi.fn()
  const fields = ['Price', 'P/B'].map((labelZh) => ({ id: labelZh, labelZh, group: 'price', kind: 'number' }))
  const where = { all: fields.map(({ id }, index) => ({ field: id, op: '>', value: 5 + index })) }
  const [price, book] = ['where.all[0]', 'where.all[1]'] as const
  const view = {
    spec: { where },
    universeRows: 5000,
    funnel: [
      { path: price, count: 12 },
      { path: book, count: 0 },
    ],
    relaxations: [
      { path: price, count: 3 },
      { path: book, count: 12 },
    ],
  }
  await render(
    <ScreenFunnel
      view={view as unknown as ScreenView}
      catalog={{ market: 'CN', fields, names: {}, universe: [], templates: [] } as unknown as ScreenCatalog}
      disabled={false}
      onLeaveOut={onLeaveOut}
    />,
  )
  expect(figuresIn(document)).toEqual(['Condition Left Without it', 'Price > 5 12 Show 3', 'P/B > 6 0 Show 12'])
  await page.getByRole('button', { name: 'Show 12' }).click()
  expect(onLeaveOut).toHaveBeenCalledExactlyOnceWith(book)
})
