/*
 * Joins the editors for a filter's two sets of conditions, the gate and the tree under root, and
 * reports their changes as patches of the block. The handlers compute a new root with the tree
 * functions and send it up as "where"; nothing is stored here. The sample is turned into lookup
 * maps that the rows read by id or field. Broken limits show as notices above, but they do not
 * hold back an edit.
 */
import { useMemo } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { InlineNotice } from '#app/kit/status/InlineNotice.tsx'
import type { CanvasBlock } from '#packages/core/canvas/CanvasBlock.ts'
import {
  CONDITION_LIMITS,
  keyOfField,
  newLeaf,
  type ConditionGroup,
  type ConditionLeaf,
} from '#packages/core/canvas/conditions.ts'
import {
  checkConditionLimits,
  insertNode,
  leavesOf,
  moveNode,
  newConditionId,
  newGroup,
  removeNode,
  replaceNode,
} from '#packages/core/canvas/conditionTree.ts'
import type { FieldCatalog } from '#packages/core/canvas/FieldCatalog.ts'
import { ConditionGroupEditor, type GroupHandlers } from './ConditionGroupEditor.tsx'
import { GateEditor } from './GateEditor.tsx'
import type { SampleState } from './useConditionSample.ts'

/** Most filters ask about prices and indicators. */
const PICKER_GROUP = 'tech'

interface ConditionTreeEditorProps {
  catalog: FieldCatalog
  root: ConditionGroup
  gate: readonly ConditionLeaf[]
  state: SampleState
  /**
   * A patch carries either the tree or the gate. A gate that has lost its last condition is sent
   * as null, not as an empty list.
   */
  onChange: (patch: Pick<Partial<CanvasBlock>, 'where' | 'gate'>) => void
}

/** All conditions of a filter, of the market and of each stock. */
export function ConditionTreeEditor({ catalog, root, gate, state, onChange }: ConditionTreeEditorProps) {
  const { t } = useI18n()
  const { sample, stale } = state
  // Empty without a sample. Gate and tree share this map, so an id must not occur in both.
  const sampled = useMemo(() => new Map(sample?.conds.map((cond) => [cond.id, cond])), [sample])
  // Keyed by field, not by condition, so conditions with the same field key find the same
  // distribution.
  const distributions = useMemo(
    () => new Map(sample?.distributions.map((one) => [keyOfField(one.field), one])),
    [sample],
  )
  const setRoot = (where: ConditionGroup) => onChange({ where })
  const handlers: GroupHandlers = {
    onLeaf: (leaf) => setRoot(replaceNode(root, leaf.id, () => leaf)),
    onRemove: (id) => setRoot(removeNode(root, id)),
    onMove: (groupId, from, to) => setRoot(moveNode(root, groupId, from, to)),
    // The patch wins over the node. The cast holds as long as the id is that of a group.
    onGroup: (id, patch) => setRoot(replaceNode(root, id, (node) => ({ ...node, ...patch }) as ConditionGroup)),
    onAddField: (groupId, field) => setRoot(insertNode(root, groupId, newLeaf(newConditionId(root, gate), field))),
    // The id comes after the spread so that it replaces the one the quick leaf brought along.
    onAddQuick: (groupId, leaf) => setRoot(insertNode(root, groupId, { ...leaf, id: newConditionId(root, gate) })),
    onAddGroup: (groupId) => setRoot(insertNode(root, groupId, newGroup(root, gate))),
  }
  return (
    <div className="conditions" data-stale={stale || undefined}>
      {checkConditionLimits(root, gate).map((problem) => (
        <InlineNotice key={problem.code === 'atLeast' ? problem.groupId : problem.code}>
          {problem.code === 'atLeast'
            ? t('aiCanvasEdit.cond.atLeastInvalid', { n: problem.n, enabled: problem.enabled })
            : t(`aiCanvasEdit.cond.limit.${problem.code}`, { max: problem.max })}
        </InlineNotice>
      ))}
      <GateEditor
        gate={gate}
        catalog={catalog}
        max={CONDITION_LIMITS.gate}
        sampled={sampled}
        onChange={(next) => onChange({ gate: next.length > 0 ? next : null })}
        onAdd={(field) => onChange({ gate: [...gate, newLeaf(newConditionId(root, gate), field)] })}
      />
      <ConditionGroupEditor
        {...handlers}
        group={root}
        parentId={null}
        index={0}
        siblings={1}
        depth={1}
        maxDepth={CONDITION_LIMITS.condDepth}
        catalog={catalog}
        sampled={sampled}
        distributions={distributions}
        pickerGroup={PICKER_GROUP}
      />
      {leavesOf(root).length === 0 && <p className="canvas-muted">{t('aiCanvasEdit.cond.empty')}</p>}
    </div>
  )
}
