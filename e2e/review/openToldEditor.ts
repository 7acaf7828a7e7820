/*
 * Opens the workbench with a canvas of few conditions already in its editor, and hands out
 * locators and small actions for it. The canvas is made through the wire while the account is
 * being prepared, so its card is there to be pressed once the page stands. The caller gets what
 * openAccustomed returns, the parts of the editor and the path of the canvas on the wire.
 */
import type { Page } from 'playwright'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import type { ReviewCanvas } from '#packages/core/canvas/ReviewCanvas.ts'
import { REVIEW_CANVASES_ROOT as CANVASES } from '#packages/core/wire/reviewCanvases.ts'
import { DRAFTS } from './canvasDrafts.ts'

/** A canvas with a few conditions in the editor, and the ways to its parts. */
export async function openToldEditor(file: string) {
  // Set inside the callback and read for `path` after openAccustomed has been awaited; before that
  // it is still empty.
  let id = ''
  const accustomed = await openAccustomed(file, async ({ call }) => {
    const body = { requestId: 'few', source: 'draft', presetId: null, draft: DRAFTS.few }
    id = (await call<ReviewCanvas>(CANVASES, body)).id
  })
  const { page } = accustomed
  await page.locator('[data-row="review"]').click()
  await page.locator('.canvas-card', { hasText: 'Few conditions' }).getByRole('button', { name: 'Edit canvas' }).click()
  return { ...accustomed, ...partsOf(page), path: `${CANVASES}/${id}` }
}

function partsOf(page: Page) {
  const review = page.locator('#review-floating-window')
  const panel = review.locator('.canvas-panel')
  const field = (name: string) => panel.getByLabel(name, { exact: true })
  // Locators search anew at each use, so they can be handed out before the panel, a dialog or a
  // toast exists.
  return {
    review,
    panel,
    field,
    dialog: page.getByRole('dialog').last(),
    blockOf: (text: string) => review.locator('.canvas-block__body', { hasText: text }).first(),
    button: (name: string) => review.getByRole('button', { name, exact: true }).first(),
    choose: (name: string, label: string) => field(name).selectOption({ label }),
    item: (name: string) => page.locator('[role^="menuitem"]').filter({ hasText: name }).first(),
    undo: () => page.locator('.ks-toast').getByRole('button', { name: 'Undo' }).last().click(),
    // Filling puts the focus into the field, which is why Enter on the page's keyboard reaches it.
    enter: async (name: string, text: string) => {
      await field(name).fill(text)
      await page.keyboard.press('Enter')
    },
  }
}
