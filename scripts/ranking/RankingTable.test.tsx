/*
 * Drives the table by keyboard and mouse in a real browser, and checks which rows are opened and
 * which one is marked.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { RankingTable } from './RankingTable.tsx'

test('the arrows lead to a row, which Enter opens, and go on from the row that was clicked', async () => {
  const onOpen = vi.fn<(row: string) => void>()
  const columns = [{ id: 'name', title: 'Name', cell: (row: string) => row }]
  const rows = ['First', 'Second', 'Third', 'Fourth']
  await render(<RankingTable label="Rows" columns={columns} rows={rows} onOpen={onOpen} />)
  const table = page.getByRole('grid')
  const marked = () => document.querySelector('[data-cursor]')?.textContent
  ;(table.element() as HTMLElement).focus()
  await userEvent.keyboard('{ArrowDown}{Enter}')
  // The cursor starts at row 0, so one step leads to the second. The mark's text begins with the
  // place, 2.
  expect({ opened: onOpen.mock.calls.flat(), marked: marked() }).toEqual({ opened: ['Second'], marked: '2Second' })
  await table.getByText('Third').click()
  // The click put the cursor on index 2, so the steps lead to 3 and back to 1.
  await userEvent.keyboard('{ArrowDown}{Enter}{ArrowUp}{ArrowUp}{Enter}')
  expect(onOpen.mock.calls.flat()).toEqual(['Second', 'Third', 'Fourth', 'Second'])
})
