/*
 * Draws a tree of conditions as nested lists, with a head that tells how the children combine and
 * a row for adding more. A group renders itself again for a child that is a group and a
 * ConditionRow for a leaf. The tree is not held here: edits climb through the handlers with the id
 * of the node they concern, and the changed tree returns as props. Counts and distributions are
 * looked up in maps that are handed down unchanged to all depths.
 */
import { Ellipsis, Power } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { CloseIcon, Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { MenuItem } from '#app/kit/menu/MenuItem.tsx'
import { MenuOrSheet } from '#app/kit/menu/MenuOrSheet.tsx'
import { useDropdown } from '#app/kit/menu/useDropdown.ts'
import { AddFieldButton } from '#features/review/canvas/editor/fields/AddFieldButton.tsx'
import {
  GROUP_OPS,
  keyOfField,
  type ConditionGroup,
  type ConditionLeaf,
  type GroupOp,
} from '#packages/core/canvas/conditions.ts'
import { countFilteringChildren, isGroup } from '#packages/core/canvas/conditionTree.ts'
import type { CatalogField, FieldCatalog } from '#packages/core/canvas/FieldCatalog.ts'
import type { FieldDistribution, SampleCond } from '#packages/core/canvas/ReviewCanvas.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { formatCount } from '#packages/core/numbers/decimals.ts'
import { CanvasNumberInput } from './CanvasNumberInput.tsx'
import { conditionDrag } from './conditionDrag.ts'
import { ConditionRow, Grip } from './ConditionRow.tsx'
import { QuietSelect } from '#app/kit/form/field/QuietSelect.tsx'

/**
 * Starting number for "at least" in a group that has none yet.
 */
const USUAL_AT_LEAST = 2

/**
 * The same handlers serve all depths of the tree, which is why they name their target by id
 * instead of being bound to one group.
 */
export interface GroupHandlers {
  onLeaf: (leaf: ConditionLeaf) => void
  /**
   * Takes the id of a leaf or of a whole group.
   */
  onRemove: (id: string) => void
  /**
   * Both positions are among the children of one group, so a move never leaves its group.
   */
  onMove: (groupId: string, from: number, to: number) => void
  /**
   * The patch is laid over the group; what it leaves out stays as it was.
   */
  onGroup: (id: string, patch: Partial<ConditionGroup>) => void
  onAddField: (groupId: string, field: CatalogField) => void
  onAddQuick: (groupId: string, leaf: ConditionLeaf) => void
  onAddGroup: (groupId: string) => void
}

interface ConditionGroupEditorProps extends GroupHandlers {
  group: ConditionGroup
  /** Null for the root. */
  parentId: string | null
  /**
   * Zero-based place among the children of the parent.
   */
  index: number
  siblings: number
  /** 1 for the root. */
  depth: number
  /**
   * A group at this depth takes conditions but no further groups.
   */
  maxDepth: number
  catalog: FieldCatalog
  /**
   * By the id of the node, for leaves and groups alike.
   */
  sampled: ReadonlyMap<string, SampleCond>
  /** By the key of the field. */
  distributions: ReadonlyMap<string, FieldDistribution>
  /** Where the picker begins. */
  pickerGroup: string
}

/** A group of conditions with those inside it, and how they combine. */
export function ConditionGroupEditor(props: ConditionGroupEditorProps) {
  const { group, depth, catalog, sampled, distributions, onLeaf, onRemove, onMove } = props
  const { t } = useI18n()
  const { id, children } = group
  // The parent decides what is the root, not the depth. Nested groups get all props spread first
  // and then their own group, parent, place and depth; an override left out would make the child
  // act on its parent's values.
  const isRoot = props.parentId === null
  return (
    <ul className="condition-group" data-root={isRoot || undefined} data-off={group.disabled || undefined}>
      {isRoot ? <RootHead {...props} /> : <NestedHead {...props} />}
      {children.map((child, index) =>
        isGroup(child) ? (
          <li
            key={child.id}
            {...conditionDrag({
              groupId: id,
              index,
              siblings: children.length,
              // Dragging a nested group reorders it within this group, so this group's id goes
              // along.
              onMove: (from, to) => onMove(id, from, to),
            }).row}
          >
            <ConditionGroupEditor
              {...props}
              group={child}
              parentId={id}
              index={index}
              siblings={children.length}
              depth={depth + 1}
            />
          </li>
        ) : (
          <ConditionRow
            key={child.id}
            leaf={child}
            groupId={id}
            index={index}
            siblings={children.length}
            catalog={catalog}
            sampled={sampled.get(child.id)}
            distribution={distributions.get(keyOfField(child.field))}
            onChange={onLeaf}
            onRemove={() => onRemove(child.id)}
            onMove={(from, to) => onMove(id, from, to)}
          />
        ),
      )}
      {!isRoot && children.length === 0 && (
        <li className="condition-group__empty canvas-muted">{t('aiCanvasEdit.cond.groupEmpty')}</li>
      )}
      <AddRow {...props} isRoot={isRoot} />
    </ul>
  )
}

/** Above the columns with the counts. */
function RootHead(props: ConditionGroupEditorProps) {
  const { t } = useI18n()
  return (
    <li className="condition-group__head">
      <span className="condition-group__words">
        <span className="canvas-muted">{t('aiCanvasEdit.cond.groupRoot')}</span>
        <Combination {...props} />
      </span>
      <span className="condition__count canvas-muted">{t('aiCanvasEdit.cond.countAlone')}</span>
      <span className="condition__count canvas-muted">{t('aiCanvasEdit.cond.countCum')}</span>
    </li>
  )
}

/**
 * Unlike the root, a nested group can be dragged, switched off and removed.
 */
function NestedHead(props: ConditionGroupEditorProps) {
  const { group, parentId, index, siblings, sampled, onGroup, onRemove, onMove } = props
  const { t } = useI18n()
  // The parent id is certain here, as this head is drawn for groups that have one. The move
  // concerns the parent's children, not those of this group.
  const drag = conditionDrag({ groupId: parentId!, index, siblings, onMove: (from, to) => onMove(parentId!, from, to) })
  // Undefined until a sample covers this group, and then no count is drawn. A sampled group whose
  // own count is null shows a text in its place.
  const counted = sampled.get(group.id)
  // Names what a click will do, not the present state.
  const switchLabel = t(group.disabled ? 'aiCanvasEdit.cond.on' : 'aiCanvasEdit.cond.off')
  return (
    <li className="condition-group__head" aria-label={t('aiCanvasEdit.cond.groupNested')}>
      <Grip {...drag.grip} index={index} siblings={siblings} />
      <span className="condition-group__words">
        <Combination {...props} />
      </span>
      {counted && (
        <span className="condition__count" title={t('aiCanvasEdit.cond.groupAlone')}>
          {counted.alone === null ? t('aiCanvasEdit.cond.groupSlow') : formatCount(counted.alone)}
        </span>
      )}
      {counted?.cumulative != null && (
        <span className="condition__count" title={t('aiCanvasEdit.cond.countCum')}>
          {formatCount(counted.cumulative)}
        </span>
      )}
      <span className="condition__tools">
        <IconButton
          size="xs"
          icon={<Icon icon={Power} size="sm" />}
          aria-label={switchLabel}
          title={switchLabel}
          onClick={() => onGroup(group.id, { disabled: !group.disabled })}
        />
        <IconButton
          size="xs"
          icon={<CloseIcon size="sm" />}
          aria-label={t('aiCanvasEdit.cond.removeGroupAria')}
          title={t('aiCanvasEdit.cond.removeGroupTip')}
          onClick={() => onRemove(group.id)}
        />
      </span>
    </li>
  )
}

/** "all of these hold", or "at least 2 of 3 hold". */
function Combination({ group, onGroup }: Pick<ConditionGroupEditorProps, 'group' | 'onGroup'>) {
  const { t } = useI18n()
  // A group without a number is read as "at least 1".
  const { id, op, n = 1 } = group
  const enabled = countFilteringChildren(group)
  // Never below 1, or the number input would have a max under its min when no child counts.
  const most = Math.max(1, enabled)
  // With no number set and three counting children this gives clamp(2, 1, 3) = 2; with one child
  // it gives 1. Other operators leave n alone, so it is still there on the way back. A number is
  // not lowered when children drop out later: 3 of 2 stays and brings up the note.
  const choose = (next: GroupOp) =>
    onGroup(id, next === 'atLeast' ? { op: next, n: clamp(group.n ?? USUAL_AT_LEAST, 1, most) } : { op: next })
  return (
    <>
      <QuietSelect
        label={t('aiCanvasEdit.cond.groupOpAria')}
        value={op}
        options={GROUP_OPS.map((value) => ({ value, label: t(`aiCanvasEdit.cond.groupOp.${value}`) }))}
        onChange={choose}
      />
      {op === 'atLeast' && (
        <>
          <CanvasNumberInput
            width="sm"
            step={1}
            min={1}
            max={most}
            label={t('aiCanvasEdit.cond.atLeastAria')}
            value={n}
            onCommit={(next) => onGroup(id, { n: next })}
          />
          <span>{t('aiCanvasEdit.cond.atLeastOf', { n: enabled })}</span>
          {n > enabled && (
            <span className="condition-group__note">{t('aiCanvasEdit.cond.atLeastInvalid', { n, enabled })}</span>
          )}
        </>
      )}
    </>
  )
}

function AddRow(props: ConditionGroupEditorProps & { isRoot: boolean }) {
  const { group, isRoot, depth, maxDepth, catalog, pickerGroup, onAddField, onAddQuick, onAddGroup } = props
  const { t } = useI18n()
  const { button, dropdown } = useDropdown()
  // With a maxDepth of 3, a group at depth 2 may still take a group and one at depth 3 may not.
  // Nested groups offer this as a button, the root inside a menu.
  const canNest = depth < maxDepth
  return (
    <li className="condition-group__add">
      <AddFieldButton
        label={t('aiCanvasEdit.cond.add')}
        catalog={catalog}
        mode="add"
        group={pickerGroup}
        onPick={(field) => onAddField(group.id, field)}
        onQuick={(leaf) => onAddQuick(group.id, leaf)}
      />
      {canNest && !isRoot && (
        <Button variant="ghost" size="sm" onClick={() => onAddGroup(group.id)}>
          {t('aiCanvasEdit.cond.addGroup')}
        </Button>
      )}
      {canNest && isRoot && (
        <>
          <IconButton
            {...button}
            size="sm"
            icon={<Icon icon={Ellipsis} size="sm" />}
            aria-haspopup="menu"
            aria-label={t('aiCanvasEdit.cond.more')}
          />
          <MenuOrSheet {...dropdown} placement="bottom-start" label={t('aiCanvasEdit.cond.more')}>
            <MenuItem
              label={t('aiCanvasEdit.cond.addGroup')}
              onClick={() => {
                // Closes the menu before the tree changes beneath it.
                dropdown.onClose()
                onAddGroup(group.id)
              }}
            />
          </MenuOrSheet>
        </>
      )}
    </li>
  )
}
