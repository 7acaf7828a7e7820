import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { createStore, useStore } from 'zustand'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import { openTestRun, play } from '#packages/core/training/training.testing.ts'
import { ScaleOperations } from './ScaleOperations.ts'
import type { TrainingDock } from './TrainingDock.ts'
import { TrainingScalePanel } from './TrainingScalePanel.tsx'

const button = (name: string) => page.getByRole('button', { name, exact: true })

/** The panel on a long position of half the account, whose dock only plays the orders. */
function openPanel() {
  const plan = { side: 'long', entryCents: 1000, stopCents: 0, targetCents: 0, entryMode: 'market', size: 0.5 } as const
  const bars = [1, 2, 3].map(() => [10, 10, 10, 10] as [number, number, number, number])
  const view = createStore(() => ({ activeRun: play(openTestRun(bars), { type: 'set_plan', plan }) }))
  const dock = {
    view,
    get run() {
      return view.getState().activeRun
    },
    playback: { hold() {}, release() {} },
    say() {},
    act: async (order: () => unknown) => (order(), true),
    runTrainingCommand: (action: Parameters<typeof play>[1]) =>
      view.setState(({ activeRun }) => ({ activeRun: play(activeRun, action) })),
  } as unknown as TrainingDock
  Object.assign(dock, { scale: new ScaleOperations(dock) })
  function Panel() {
    const { activeRun } = useStore(view)
    return <TrainingScalePanel dock={dock} run={activeRun} position={activeRun.position!} isActing={false} />
  }
  return render(<Panel />)
}

test('by keyboard, an order at a price is placed and cancelled without losing the place', async () => {
  await speak('en')
  await openPanel()
  ;(button('Reduce').element() as HTMLElement).focus()
  await userEvent.keyboard('{Enter}')
  await userEvent.tab()
  await userEvent.tab()
  await userEvent.tab()
  await userEvent.keyboard('{ArrowRight}')
  await userEvent.tab()
  await userEvent.keyboard('12.5')
  await userEvent.tab()
  await userEvent.keyboard('{PageDown}')
  await userEvent.tab()
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByText('Reduce at 12.50 · 25%')).toBeVisible()
  await expect.element(button('Reduce')).toHaveFocus()
  ;(button('Cancel').element() as HTMLElement).focus()
  await userEvent.keyboard('{Enter}')
  await expect.element(button('Cancel')).not.toBeInTheDocument()
  await expect.element(button('Reduce')).toHaveFocus()
})
