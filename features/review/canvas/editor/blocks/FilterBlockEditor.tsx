/*
 * Edits the conditions of a filter block on one of two screens: a simple one with a sentence box
 * and ready-made pills, or the full condition editor in its place. Both get the same onChange, and
 * the block comes back through props, so no copy of the conditions is kept here. Conditions found
 * from a sentence take a detour through useFoundConditions, which writes them and offers an undo.
 * The simple screen divides the top-level conditions into those that a pill stands for and the
 * others, which it lists without a way to edit them.
 */
import { useEffect, useRef, useState } from 'react'
import { t as translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { LoadingState } from '#app/kit/status/states/LoadingState.tsx'
import { notify } from '#app/kit/toast/notify.ts'
import { conditionText, findField } from '#features/review/canvas/conditionText.ts'
import { FullConditionEditor } from '#features/review/canvas/editor/conditions/FullConditionEditor.tsx'
import { ScopeFunnelLine } from '#features/review/canvas/editor/conditions/ScopeFunnelLine.tsx'
import { useConditionSample } from '#features/review/canvas/editor/conditions/useConditionSample.ts'
import { useFieldCatalog } from '#features/review/canvas/editor/fields/useFieldCatalog.ts'
import type { CanvasBlock } from '#packages/core/canvas/CanvasBlock.ts'
import type { ConditionLeaf, ConditionNode, FieldRef } from '#packages/core/canvas/conditions.ts'
import {
  combineConditions,
  EMPTY_ROOT,
  hasEnabledCondition,
  isGroup,
  leavesOf,
  removeNode,
} from '#packages/core/canvas/conditionTree.ts'
import { isUsable, type FieldCatalog, type QuickCondition } from '#packages/core/canvas/FieldCatalog.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { FilterAskBox } from './FilterAskBox.tsx'

/** This screen shows none, and so asks for none. */
const NO_DISTRIBUTIONS: readonly FieldRef[] = []

interface FilterBlockEditorProps {
  canvasId: string
  block: CanvasBlock
  blocks: readonly CanvasBlock[]
  /**
   * A patch names just the keys that it sets. Those built here carry only where, and so they leave
   * the gate out.
   */
  onChange: (patch: Pick<Partial<CanvasBlock>, 'where' | 'gate'>) => void
}

/** A filter by a sentence or a click. All of its conditions take the place of this screen when they are asked for. */
export function FilterBlockEditor(props: FilterBlockEditorProps) {
  const { t } = useI18n()
  const [isSheetOpen, setSheetOpen] = useState(false)
  // Called above the early return, as hooks must run in the same order on each render. Being here
  // and not in SimpleFilter also keeps the undo record alive when the screens change.
  const applyFound = useFoundConditions(props)
  if (!isSheetOpen) return <SimpleFilter {...props} onFound={applyFound} onMore={() => setSheetOpen(true)} />
  return (
    <FullConditionEditor {...props}>
      <Button onClick={() => setSheetOpen(false)}>{t('aiCanvasEdit.filter.sheetDone')}</Button>
    </FullConditionEditor>
  )
}

/** Takes conditions over, with a way back that goes as soon as they are changed again, since it would undo that too. */
function useFoundConditions({ block: { where }, onChange }: FilterBlockEditorProps) {
  // The conditions last taken over and the notice that can undo them. A ref is enough, since
  // nothing that is rendered depends on it.
  const applied = useRef<{ where: CanvasBlock['where']; noticeId: string }>(undefined)
  useEffect(() => {
    // Taking conditions over changes where as well, and that first change must not remove the
    // notice. Content is compared for this: after A is applied, where equals A and the notice
    // stays; a pill pressed next makes it A with B, and the notice goes. The undo changes where
    // too and clears the record in the same way.
    if (!applied.current || isSameJson(where, applied.current.where)) return
    notify.dismiss(applied.current.noticeId)
    applied.current = undefined
  }, [where])
  // The function holds the where of the render it was made in, which is the state before the
  // change. That is what the undo writes back, or an empty root if the block had no conditions.
  return (found: CanvasBlock['where']) => {
    onChange({ where: found })
    const noticeId = notify.info(translate('aiCanvasEdit.filter.ask.applied'), {
      dedupeKey: false,
      action: { label: translate('aiCanvasEdit.page.undo'), onClick: () => onChange({ where: where ?? EMPTY_ROOT }) },
    })
    // Set within the same click, before the effect sees the new where and compares it with this
    // record.
    applied.current = { where: found, noticeId }
  }
}

interface SimpleFilterProps extends FilterBlockEditorProps {
  onFound: (where: CanvasBlock['where']) => void
  onMore: () => void
}

function SimpleFilter({ canvasId, block, blocks, onChange, onFound, onMore }: SimpleFilterProps) {
  const { t } = useI18n()
  const { status, catalog, reload } = useFieldCatalog()
  // A block without conditions is treated as one with an empty root, so the code below needs no
  // case for it.
  const { uid, where = EMPTY_ROOT, gate } = block
  // The sample is asked for only once the field catalog is ready.
  const state = useConditionSample({
    canvasId,
    blocks,
    uid,
    distributions: NO_DISTRIBUTIONS,
    enabled: status === 'ready',
  })
  // Without a catalog nothing can be recognised as ready-made. The list of other conditions
  // therefore waits for the catalog.
  const isQuick = (node: ConditionNode) => catalog?.quick.some((quick) => matchesQuick(node, quick)) ?? false
  // Looks at direct children of the root only. A group is never ready-made, even if it holds a
  // condition that equals one, and so it counts as one of the others.
  const others = where.children.filter((child) => !isQuick(child))
  // Counts the entries that no pill shows: three children of which one is ready-made, and a gate
  // of two, give 2 + 2 = 4. A group adds one, however many conditions it holds.
  const n = others.length + (gate?.length ?? 0)
  return (
    <>
      <div className="filter-panel">
        <div className="filter-panel__ask">
          <FilterAskBox canvasId={canvasId} block={block} catalog={catalog} onApply={onFound} />
          <p className="canvas-muted">{t('aiCanvasEdit.filter.hint')}</p>
          {n > 0 && catalog && <OtherConditions catalog={catalog} gate={gate ?? []} others={others} />}
        </div>
        <div className="filter-panel__common">
          <h4 className="canvas-panel__label">{t('aiCanvasEdit.filter.common')}</h4>
          {catalog ? (
            <QuickPills catalog={catalog} block={block} onChange={onChange} />
          ) : status === 'error' ? (
            <ErrorState onRetry={reload} />
          ) : (
            <LoadingState />
          )}
        </div>
      </div>
      <footer className="canvas-panel__foot">
        <ScopeFunnelLine state={state} empty={!hasEnabledCondition(where, gate)} />
        <Button onClick={onMore}>
          {n > 0 ? t('aiCanvasEdit.filter.moreN', { n }) : t('aiCanvasEdit.filter.more')}
        </Button>
      </footer>
    </>
  )
}

interface QuickPillsProps extends Pick<FilterBlockEditorProps, 'block' | 'onChange'> {
  catalog: FieldCatalog
}

/** Ready-made conditions. A press adds one or takes exactly that one away. */
function QuickPills({ catalog, block: { where = EMPTY_ROOT, gate }, onChange }: QuickPillsProps) {
  const { t } = useI18n()
  return (
    <div role="group" aria-label={t('aiCanvasEdit.filter.common')} className="canvas-pills">
      {catalog.quick.map((quick) => {
        // The node in the tree may have another id than the ready-made condition, so it is found
        // by content, and it is the id of that node which removeNode gets.
        const present = where.children.find((child) => matchesQuick(child, quick))
        const field = findField(catalog, quick.leaf.field.id)
        // Adding goes through the same combineConditions as a found sentence, which takes a whole
        // tree. The single condition is therefore wrapped in a root of its own.
        const toggle = () =>
          onChange({
            where: present
              ? removeNode(where, present.id)
              : combineConditions(where, gate, { ...EMPTY_ROOT, children: [quick.leaf] }, 'merge'),
          })
        // A field that can't be used blocks adding but not removing, so a condition that is
        // already there can still be taken away. A field missing from the catalog doesn't disable
        // the pill.
        return (
          <Button
            key={quick.id}
            size="sm"
            aria-pressed={present !== undefined}
            disabled={!present && field !== undefined && !isUsable(field)}
            onClick={toggle}
          >
            {t(present ? 'aiCanvasEdit.filter.on' : 'aiCanvasEdit.filter.off', { label: quick.label })}
          </Button>
        )
      })}
    </div>
  )
}

interface OtherConditionsProps {
  catalog: FieldCatalog
  gate: readonly ConditionLeaf[]
  others: readonly ConditionNode[]
}

/**
 * Gate conditions come first with a wording of their own, and a group is shortened to the number
 * of its conditions. The undefined for data-off leaves the attribute out, where false would be
 * written as the text 'false' and still match a selector for its presence.
 */
function OtherConditions({ catalog, gate, others }: OtherConditionsProps) {
  const { t } = useI18n()
  return (
    <section className="filter-panel__others">
      <h4 className="canvas-panel__label">{t('aiCanvasEdit.filter.others')}</h4>
      <ul>
        {gate.map((leaf) => (
          <li key={leaf.id} data-off={leaf.disabled || undefined}>
            {t('aiCanvasEdit.filter.gateLine', { text: conditionText(t, catalog, leaf) })}
          </li>
        ))}
        {others.map((node) => (
          <li key={node.id} data-off={node.disabled || undefined}>
            {isGroup(node)
              ? t('aiCanvasEdit.filter.groupLine', { n: leavesOf(node).length })
              : conditionText(t, catalog, node)}
          </li>
        ))}
      </ul>
    </section>
  )
}

/** Whether a condition is this ready-made one, as it stands. */
function matchesQuick(node: ConditionNode, { leaf }: QuickCondition): boolean {
  // The id and label are taken from the ready-made condition before comparing, so differences in
  // these two don't count. Everything else does: a copy that was switched off doesn't equal one
  // that is on, so its pill shows as not pressed and the copy appears among the others.
  return !isGroup(node) && isSameJson({ ...node, id: leaf.id, label: leaf.label }, leaf)
}
