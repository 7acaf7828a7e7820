/*
 * Chooses where the stocks of a canvas come from: the holdings, the watched groups, the market or
 * a sector. Changing the source replaces the block by a new one under the old uid, while a choice
 * within a source, such as another group or sector, only changes its params. What is selected is
 * derived from the kind and params of the block at each render, so there is no state here that
 * could differ from it. Holdings are no kind of their own but a group block with a particular g.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { FilterChips } from '#app/kit/form/choice/Chips.tsx'
import { Select } from '#app/kit/form/field/Select.tsx'
import { notify } from '#app/kit/toast/notify.ts'
import {
  groupOf,
  newBlock,
  pickedOf,
  sectorOf,
  type CanvasBlock,
  type CanvasKind,
} from '#packages/core/canvas/CanvasBlock.ts'
import type { ReviewCanvasLibrary } from '#packages/core/canvas/ReviewCanvas.ts'
import { HoldScopeEditor } from './HoldScopeEditor.tsx'
import { SectorPicker } from './SectorPicker.tsx'

/**
 * The values of g that make a group block count as holdings. They are kept out of the list of
 * watched groups for the same reason.
 */
const HOLDINGS = ['withHold', 'hold']
/**
 * Stands for all watched groups, and is what a switch to the watched stocks begins with.
 */
const ALL_GROUPS = 'all'

/**
 * The chips don't quite match the block kinds: 'watch' is stored as a 'group' block, while
 * 'market' and 'sector' are kinds themselves.
 */
type RangeKind = 'watch' | 'market' | 'sector'

interface ScopeBlockEditorProps {
  block: CanvasBlock
  library: ReviewCanvasLibrary
  onReplace: (block: CanvasBlock) => void
  onParams: (params: CanvasBlock['params']) => void
}

/** Which stocks enter a canvas: the holdings, or a range of others. */
export function ScopeBlockEditor({ block, library, onReplace, onParams }: ScopeBlockEditorProps) {
  const { t } = useI18n()
  const isHoldings = block.kind === 'group' && HOLDINGS.includes(groupOf(block))
  // Any group block gives 'watch' here, holdings included, which is why the group list below also
  // checks isHoldings. Picked stocks give undefined, and no range chip is selected.
  const range: RangeKind | undefined =
    block.kind === 'group' ? 'watch' : block.kind === 'pick' || isHoldings ? undefined : (block.kind as RangeKind)
  // It stays the same block of the line, with another content.
  function replace(kind: CanvasKind, params: CanvasBlock['params']): void {
    // The uid comes after the spread so that it overrides the one of the new block. The old block
    // stays untouched, and the undo can put it back as a whole.
    onReplace({ ...newBlock([], kind, params), uid: block.uid })
    if (block.kind !== 'pick') return
    // Chosen stocks can't be chosen again here.
    notify.info(t('aiCanvasEdit.scope.replaced', { n: pickedOf(block).length }), {
      dedupeKey: false,
      action: { label: t('aiCanvasEdit.page.undo'), onClick: () => onReplace(block) },
    })
  }
  // A sector starts without params. The picker that appears for it then sets s.
  const chooseRange = (kind: RangeKind) => (kind === 'watch' ? replace('group', { g: ALL_GROUPS }) : replace(kind, {}))
  return (
    <>
      <Row label={t('aiCanvasEdit.panel.source')} first={!isHoldings}>
        <FilterChips
          size="sm"
          aria-label={t('aiCanvasEdit.panel.source')}
          options={[
            { value: 'range', label: t('aiCanvasEdit.scope.range') },
            { value: 'hold', label: t('aiCanvasEdit.scope.hold') },
          ]}
          value={isHoldings ? 'hold' : 'range'}
          onChange={(source) => (source === 'hold' ? replace('group', { g: 'withHold' }) : chooseRange('watch'))}
        />
      </Row>
      {isHoldings ? (
        <HoldScopeEditor block={block} onParams={onParams} />
      ) : (
        <Row label={t('aiCanvasEdit.scope.label')}>
          <FilterChips<RangeKind | ''>
            size="sm"
            aria-label={t('aiCanvasEdit.scope.label')}
            options={[
              { value: 'watch', label: t('aiCanvasEdit.scope.watch') },
              { value: 'market', label: t('aiCanvasEdit.scope.market') },
              { value: 'sector', label: t('aiCanvasEdit.scope.sector') },
            ]}
            value={range ?? ''}
            onChange={(kind) => kind && chooseRange(kind)}
          />
        </Row>
      )}
      {block.kind === 'pick' && <p>{t('aiCanvasEdit.scope.picked', { n: pickedOf(block).length })}</p>}
      {range === 'watch' && !isHoldings && <WatchGroup {...{ block, library, onParams }} />}
      {block.kind === 'sector' && (
        <SectorPicker
          sectors={library.sectors}
          value={sectorOf(block)}
          fallbackLabel={optionsOf(library, 'sector', 's').find(({ value }) => value === sectorOf(block))?.label}
          onChange={(s) => onParams({ ...block.params, s })}
        />
      )}
    </>
  )
}

function WatchGroup({ block, library, onParams }: Omit<ScopeBlockEditorProps, 'onReplace'>) {
  const { t } = useI18n()
  // The entry for all groups is taken out because it is added by hand below with its own label.
  // Holdings have their own chip.
  const groups = optionsOf(library, 'group', 'g').filter(
    ({ value }) => value !== ALL_GROUPS && !HOLDINGS.includes(value),
  )
  if (groups.length === 0) return null
  const chosen = groupOf(block)
  // A block can name a group that the library no longer offers. It gets an extra option, as the
  // select would otherwise have a value without an entry: with 'x' chosen and groups 'a' and 'b',
  // the options are 'x', 'all', 'a' and 'b'.
  const isGone = chosen !== ALL_GROUPS && !groups.some(({ value }) => value === chosen)
  return (
    <Row label={t('aiCanvasEdit.scope.group')}>
      <Select
        aria-label={t('aiCanvasEdit.scope.group')}
        options={[
          ...(isGone ? [{ value: chosen, label: t('aiCanvasEdit.scope.groupGone') }] : []),
          { value: ALL_GROUPS, label: t('aiCanvasEdit.scope.allGroups') },
          ...groups,
        ]}
        value={chosen}
        onChange={({ target }) => onParams({ ...block.params, g: target.value })}
      />
    </Row>
  )
}

interface RowProps {
  label: string
  /** The panel moves the focus here. */
  first?: boolean
  children: React.ReactNode
}

/** A choice of the panel with its label above. */
export function Row({ label, first = false, children }: RowProps) {
  // The visible label is hidden from screen readers because the controls placed inside carry the
  // same text as their aria-label. The undefined leaves the focus marker out of rows that aren't
  // first.
  return (
    <div className="canvas-panel__row" data-first-field={first || undefined}>
      <span className="canvas-panel__label" aria-hidden>
        {label}
      </span>
      {children}
    </div>
  )
}

/**
 * A kind without this param, or a param without options, gives an empty list, so callers can
 * filter and search without a check.
 */
function optionsOf({ kinds }: ReviewCanvasLibrary, kind: CanvasKind, key: string) {
  return kinds[kind].params.find((param) => param.key === key)?.options ?? []
}
