/*
 * Edits the ranking of a canvas block: the key to sort by, its direction and how many stocks stay.
 * The block's params remain the source of truth: they are read into a spec, and an edit goes
 * through change, which lays the altered part over that spec and hands new params to the parent.
 * The pills and the picker in the fold both set the key through setToken, so they treat the
 * direction alike. AnyKey reaches into the field catalogue and falls back to the block's own
 * options when the catalogue fails to load. Local state holds just whether the fold and the picker
 * are open.
 */
import { ChevronDown } from 'lucide-react'
import { useRef, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { FilterChips } from '#app/kit/form/choice/Chips.tsx'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { Select } from '#app/kit/form/field/Select.tsx'
import { sortKeyName } from '#features/review/canvas/blockTexts.ts'
import { findField } from '#features/review/canvas/conditionText.ts'
import { CanvasNumberInput } from '#features/review/canvas/editor/conditions/CanvasNumberInput.tsx'
import { FieldPicker } from '#features/review/canvas/editor/fields/FieldPicker.tsx'
import { useFieldCatalog } from '#features/review/canvas/editor/fields/useFieldCatalog.ts'
import {
  CANVAS_LIMITS,
  paramsOfSort,
  readSortToken,
  sortSpecOf,
  sortTokenOf,
  type CanvasBlock,
  type SortKey,
  type SortSpec,
} from '#packages/core/canvas/CanvasBlock.ts'
import type { BlockDefinition, ReviewCanvasLibrary } from '#packages/core/canvas/ReviewCanvas.ts'
import { Row } from './ScopeBlockEditor.tsx'

/**
 * Counts on offer as chips. A keep of 15 equals none of them and is seen in the number input of
 * the fold.
 */
const KEPT_PRESETS = [5, 10, 20, 50]
/**
 * Upper bound of a period when neither the field nor its parameter sets one.
 */
const MOST_BARS = 250

interface SortBlockEditorProps {
  block: CanvasBlock
  library: ReviewCanvasLibrary
  definition: BlockDefinition
  onChange: (params: CanvasBlock['params']) => void
}

/** What the stocks are ranked by, and how many of them stay. */
export function SortBlockEditor({ block, library, definition, onChange }: SortBlockEditorProps) {
  const { t } = useI18n()
  const spec = sortSpecOf(block)
  const { key, keep } = spec
  // False without a key, and undefined if the definition has no "by" parameter; both count as not
  // usual.
  const isUsual = definition.params
    .find((param) => param.key === 'by')
    ?.options.some(({ value }) => value === key?.token)
  // The fold starts open for a key outside the usual options. This is an initial value, so a later
  // change of key neither opens nor closes it.
  const [isMore, setMore] = useState(key !== null && !isUsual)
  const { catalog } = useFieldCatalog()
  const options = definition.params.find((param) => param.key === 'by')?.options ?? []
  // A copy, because the push below would otherwise add to the options of the shared definition.
  const pills = [...options]
  // Gives an unusual key a pill of its own, so that the row can still show what is chosen.
  if (key && !isUsual) pills.push({ value: key.token, label: sortKeyName(library, catalog, key.token) })
  // The part wins over the spec: with a keep of 10, changing the key to another one still sends a
  // keep of 10.
  const change = (part: Partial<SortSpec>) => onChange(paramsOfSort({ ...spec, ...part }))
  // A new key takes over the direction of the old one; the first key starts descending.
  const setToken = (token: string) => change({ key: { token, order: key?.order ?? 'desc' } })
  return (
    <>
      <Row label={t('aiCanvasEdit.sort.by')} first>
        <FilterChips
          size="sm"
          aria-label={t('aiCanvasEdit.sort.by')}
          options={pills}
          value={key?.token ?? ''}
          onChange={setToken}
        />
      </Row>
      <Row label={t('aiCanvasEdit.sort.order')}>
        <Segmented<SortKey['order']>
          aria-label={t('aiCanvasEdit.sort.order')}
          options={[
            { value: 'desc', label: t('aiCanvasEdit.sort.desc'), disabled: key === null },
            { value: 'asc', label: t('aiCanvasEdit.sort.asc'), disabled: key === null },
          ]}
          value={key?.order ?? 'desc'}
          onChange={(order) => key && change({ key: { ...key, order } })}
        />
      </Row>
      <Row label={t('aiCanvasEdit.sort.keep')}>
        <FilterChips
          size="sm"
          aria-label={t('aiCanvasEdit.sort.keep')}
          options={KEPT_PRESETS.map((n) => ({ value: String(n), label: t('aiCanvasEdit.sort.keepN', { n }) }))}
          value={String(keep)}
          onChange={(n) => change({ keep: Number(n) })}
        />
      </Row>
      <div>
        <Button
          variant="ghost"
          size="sm"
          className="canvas-panel__fold"
          aria-expanded={isMore}
          iconRight={<Icon icon={ChevronDown} size="sm" />}
          onClick={() => setMore(!isMore)}
        >
          {t('aiCanvasEdit.sort.more')}
        </Button>
      </div>
      {isMore && (
        <>
          <Row label={t('aiCanvasEdit.sort.keysTitle')}>
            <AnyKey sortKey={key} library={library} options={options} onToken={setToken} />
          </Row>
          <Row label={t('aiCanvasEdit.sort.keepTitle')}>
            <span className="canvas-pills">
              <CanvasNumberInput
                step={1}
                min={1}
                max={CANVAS_LIMITS.keep}
                label={t('aiCanvasEdit.sort.keepAria')}
                value={keep}
                onCommit={(next) => change({ keep: next })}
              />
              {t('aiCanvasEdit.sort.unitStocks')}
            </span>
          </Row>
        </>
      )}
    </>
  )
}

interface AnyKeyProps {
  sortKey: SortKey | null
  library: ReviewCanvasLibrary
  options: readonly { value: string; label: string }[]
  onToken: (token: string) => void
}

/** Any figure of the catalogue, with its period. */
function AnyKey({ sortKey, library, options, onToken }: AnyKeyProps) {
  const { t } = useI18n()
  const anchor = useRef<HTMLButtonElement>(null)
  const [isPicking, setPicking] = useState(false)
  const { status, catalog } = useFieldCatalog()
  const { fieldId, number } = readSortToken(sortKey?.token ?? '')
  const field = findField(catalog, fieldId)
  // Just the first parameter can be edited here. A min of 0 or none becomes 1, and the max is the
  // field's maxN, else the parameter's own, else 250.
  const param = field?.params[0]
  // Without a catalogue there is nothing to pick from, so a plain select keeps the usual keys
  // within reach. It must stay below the hooks, which have to run on every render.
  if (status === 'error') {
    return (
      <Select
        aria-label={t('aiCanvasEdit.sort.keyAria', { n: 1 })}
        options={options}
        value={sortKey?.token ?? ''}
        onChange={({ target }) => onToken(target.value)}
      />
    )
  }
  // A prompt without a key, the name once the catalogue is there, and dots until then.
  const name = !sortKey ? t('aiCanvasEdit.sort.firstKey') : catalog ? sortKeyName(library, catalog, sortKey.token) : '…'
  return (
    <span className="canvas-pills">
      <Button
        ref={anchor}
        size="sm"
        disabled={!catalog}
        aria-label={t('aiCanvasEdit.sort.keyChipAria', { n: 1, name })}
        aria-expanded={isPicking}
        iconRight={<Icon icon={ChevronDown} size="sm" />}
        onClick={() => setPicking(!isPicking)}
      >
        {name}
      </Button>
      {isPicking && catalog && (
        <FieldPicker
          anchorRef={anchor}
          catalog={catalog}
          mode="sort"
          group={field?.group}
          onPick={({ id }) => {
            setPicking(false)
            // The same field keeps its number when picked again. Another field gets null, as the
            // old number was set for the former one.
            const token = sortTokenOf(id, id === fieldId ? number : null)
            // Picking what is already chosen reports no change.
            if (token !== sortKey?.token) onToken(token)
          }}
          onClose={() => setPicking(false)}
        />
      )}
      {param && (
        <>
          {param.label}
          <CanvasNumberInput
            width="sm"
            step={1}
            min={param.min || 1}
            max={field?.maxN ?? param.max ?? MOST_BARS}
            label={t('aiCanvasEdit.sort.keyNAria', { n: 1 })}
            value={number ?? param.default}
            onCommit={(next) => onToken(sortTokenOf(fieldId, next))}
          />
        </>
      )}
    </span>
  )
}
