/*
 * Turns the state of a step into the line its block shows. `stepStatusLabel` chooses by status,
 * and leaves a finished step to `doneLabel`, which chooses by role and by which counts are known.
 */
import type { Translate } from '#app/i18n/i18n.ts'
import type { CanvasRole } from '#packages/core/canvas/CanvasBlock.ts'
import type { ReviewRunStep } from '#packages/core/canvas/ReviewCanvas.ts'
import { formatCount } from '#packages/core/numbers/decimals.ts'

/** The line of a block while its canvas runs. `filterMode` is for a prompt that picks stocks. */
export function stepStatusLabel(t: Translate, role: CanvasRole, step: ReviewRunStep, filterMode: boolean): string {
  const text = (key: string, values?: Record<string, string>) => t(`aiCanvasEdit.run.${key}`, values)
  switch (step.status) {
    case 'pending':
    case 'skipped':
      return text(step.status)
    case 'running':
      // The order matters: picking stocks has its own wording whatever the role, and a `shot`
      // shares that of `scope`.
      return text(`running.${filterMode ? 'promptFilter' : role === 'shot' ? 'scope' : role}`)
    case 'done':
      // A missing note leaves no separator behind: "5,204 → 578" alone, or "5,204 → 578 · no data
      // for 6" with one.
      return [doneLabel(text, role, step, filterMode), step.note].filter(Boolean).join(' · ')
    case 'failed':
      return step.note || text('failed')
    default:
      return ''
  }
}

type Text = (key: string, values?: Record<string, string>) => string

function doneLabel(
  text: Text,
  role: CanvasRole,
  { in: entered, out: left }: ReviewRunStep,
  filterMode: boolean,
): string {
  switch (role) {
    case 'scope':
    case 'shot':
      return left === null ? text('done') : text('count', { count: formatCount(left) })
    case 'filter':
    case 'sort':
      // The counts are compared with null, so a filter that let nothing through still reads as a
      // funnel down to 0.
      return entered === null || left === null
        ? text('done')
        : text('funnel', { a: formatCount(entered), b: formatCount(left) })
    case 'prompt':
      return filterMode && left !== null ? text('picked', { n: formatCount(left) }) : text('written')
  }
}
