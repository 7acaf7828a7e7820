/*
 * Shows the sheet for one block's filter: the condition tree with its gate, and below it a line
 * with the counts. What useFieldCatalog returns decides between the editor, an error with a retry,
 * and a loading state. The block's conditions also determine the fields whose distribution is
 * wanted; these go to useConditionSample, and the state that comes back feeds both the tree and
 * the footer. Edits leave through onChange as a patch, and no copy of the conditions is held here.
 */
import { useMemo, type ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { LoadingState } from '#app/kit/status/states/LoadingState.tsx'
import { findField } from '#features/review/canvas/conditionText.ts'
import { useFieldCatalog } from '#features/review/canvas/editor/fields/useFieldCatalog.ts'
import type { CanvasBlock } from '#packages/core/canvas/CanvasBlock.ts'
import {
  CONDITION_OPS,
  keyOfField,
  operandModeOf,
  type ConditionLeaf,
  type FieldRef,
} from '#packages/core/canvas/conditions.ts'
import { EMPTY_ROOT, hasEnabledCondition, leavesOf } from '#packages/core/canvas/conditionTree.ts'
import type { FieldCatalog } from '#packages/core/canvas/FieldCatalog.ts'
import { ConditionTreeEditor } from './ConditionTreeEditor.tsx'
import { ScopeFunnelLine } from './ScopeFunnelLine.tsx'
import { useConditionSample } from './useConditionSample.ts'

/**
 * One shared array, so a block without a gate passes the same reference at each render.
 */
const NO_GATE: readonly ConditionLeaf[] = []

interface FullConditionEditorProps {
  canvasId: string
  block: CanvasBlock
  blocks: readonly CanvasBlock[]
  onChange: (patch: Pick<Partial<CanvasBlock>, 'where' | 'gate'>) => void
  /** Stands at the end of the line with the total. */
  children?: ReactNode
}

/** Everything that a filter can ask, with the counts of each condition. */
export function FullConditionEditor({ canvasId, block, blocks, onChange, children }: FullConditionEditorProps) {
  const { t } = useI18n()
  const { status, catalog, reload } = useFieldCatalog()
  const { where = EMPTY_ROOT, gate } = block
  // Keeps the identity of the list until the catalog or the tree changes, since it is handed to a
  // hook.
  const distributions = useMemo(() => spreadFieldsOf(catalog, leavesOf(where)), [catalog, where])
  const state = useConditionSample({
    canvasId,
    blocks,
    uid: block.uid,
    distributions,
    enabled: status === 'ready',
  })
  // A catalog that is present wins over the status, so the editor stays up even with the status
  // 'error'.
  return (
    <section className="condition-sheet" aria-label={t('aiCanvasEdit.filter.sheetTitle')}>
      <div className="condition-sheet__body">
        {catalog ? (
          <ConditionTreeEditor
            catalog={catalog}
            root={where}
            gate={gate ?? NO_GATE}
            state={state}
            onChange={onChange}
          />
        ) : status === 'error' ? (
          <ErrorState onRetry={reload} />
        ) : (
          <LoadingState />
        )}
      </div>
      <footer className="canvas-panel__foot">
        <ScopeFunnelLine state={state} empty={!hasEnabledCondition(where, gate)} />
        {children}
      </footer>
    </section>
  )
}

/** The figures that are compared with a plain number: their rows show where it lies. */
function spreadFieldsOf(catalog: FieldCatalog | undefined, leaves: readonly ConditionLeaf[]): FieldRef[] {
  const fields = leaves
    .filter((leaf) => {
      const kind = CONDITION_OPS[leaf.op]
      // A range counts as plain numbers; a comparison does so with a constant operand, but not
      // with another field or a rank.
      const isPlain = kind === 'range' || (kind === 'comparison' && operandModeOf(leaf) === 'const')
      return isPlain && !leaf.disabled && leaf.role !== 'column' && findField(catalog, leaf.field.id)
    })
    .map(({ field }) => field)
  // Leaves that share a key give one entry: the Map keeps the place of the first and the reference
  // of the last.
  return [...new Map(fields.map((field) => [keyOfField(field), field])).values()]
}
