/*
 * Shows a popover in which one field of the catalog is chosen, by typing or by browsing groups.
 * `FieldPicker` is the frame, and `PickerContent` holds the typed text and the chosen group. On
 * each render these two and the mode go through `listFields`, and `sectionsOf` puts the result
 * under headings. The mode decides what is offered at all: `gate` lists market-level fields, the
 * other modes the rest. A choice is only reported through the callbacks, so the owner has to close
 * the picker.
 */
import { useRef, useState, type RefObject } from 'react'
import type { Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { KeyCap } from '#app/kit/button/KeyCap.tsx'
import { asOneStop } from '#app/kit/focus/asOneStop.ts'
import { FilterChips } from '#app/kit/form/choice/Chips.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { DropdownPortal } from '#app/kit/menu/DropdownPortal.tsx'
import { useMergedRef } from '#app/kit/useMergedRef.ts'
import { findField } from '#features/review/canvas/conditionText.ts'
import { matchedAlias, searchCatalogFields } from '#features/review/canvas/searchCatalogFields.ts'
import type { ConditionLeaf } from '#packages/core/canvas/conditions.ts'
import { isUsable, type CatalogField, type FieldCatalog } from '#packages/core/canvas/FieldCatalog.ts'
import { FieldTags } from './FieldTags.tsx'
import './FieldPicker.css'

export type FieldPickerMode = 'add' | 'gate' | 'sort' | 'field'

/**
 * Made once for the module, so that each render hands the same value to `useMergedRef`.
 */
const fieldsAsOneStop = asOneStop('button')
const MOST_FOUND = 40
const FIRST_GROUP = 'tech'
const ARIA_KEYS: Record<FieldPickerMode, string> = {
  gate: 'aiCanvasEdit.cond.pickGateAria',
  add: 'aiCanvasEdit.cond.pickAddAria',
  sort: 'aiCanvasEdit.sort.pickAria',
  field: 'aiCanvasEdit.cond.pickFieldAria',
}

interface FieldPickerProps {
  anchorRef: RefObject<HTMLElement | null>
  catalog: FieldCatalog
  mode: FieldPickerMode
  /** The group to begin with. */
  group?: string | undefined
  /**
   * Called for usable fields only, both from a click and from Enter. The picker stays open
   * afterwards unless the owner unmounts it.
   */
  onPick: (field: CatalogField) => void
  /** Only where a ready-made condition can be taken. */
  onQuick?: (leaf: ConditionLeaf) => void
  onClose: () => void
}

/** Where the figure of a condition or a sort is chosen, by a search or by its kind. */
export function FieldPicker({ anchorRef, onClose, ...content }: FieldPickerProps) {
  const { t } = useI18n()
  return (
    <DropdownPortal
      isOpen
      anchorRef={anchorRef}
      onClose={onClose}
      role="dialog"
      className="ks-popover field-picker"
      placement="bottom-start"
      ariaLabel={t(ARIA_KEYS[content.mode])}
      autoFocus
    >
      <PickerContent {...content} onClose={onClose} />
    </DropdownPortal>
  )
}

function PickerContent({ catalog, mode, group, onPick, onQuick, onClose }: Omit<FieldPickerProps, 'anchorRef'>) {
  const { t } = useI18n()
  const [typed, setTyped] = useState('')
  const list = useRef<HTMLDivElement>(null)
  // A group without a single field for this mode gets no chip. In `sort` mode, for example, a
  // group whose fields are all unsortable is left out.
  const groups = catalog.groups.filter(({ id }) =>
    catalog.fields.some((field) => field.group === id && isOffered(field, mode)),
  )
  // Worked out once, on mounting: the requested group if it is offered, else the first one
  // offered. The last two fallbacks matter only when no group is offered, and keep the value a
  // string. A later change of `group` does not move the choice.
  const [chosenGroup, setGroup] = useState(
    () => (groups.find(({ id }) => id === group) ?? groups[0])?.id ?? group ?? FIRST_GROUP,
  )
  // Spaces alone count as no search, so the groups stay in view.
  const query = typed.trim()
  const found = listFields(catalog, mode, query, chosenGroup)
  // In `gate` mode there are no chips, because its fields are listed from all groups together.
  const isBrowsing = mode !== 'gate' && !query
  return (
    <>
      <div className="field-picker__search">
        <Input
          size="sm"
          fullWidth
          autoComplete="off"
          spellCheck={false}
          aria-label={t('aiCanvasEdit.cond.searchAria')}
          placeholder={t('aiCanvasEdit.cond.search')}
          value={typed}
          onChange={({ target }) => setTyped(target.value)}
          onKeyDown={(event) => {
            // While an input method is composing, Enter and the arrows belong to it. Without this
            // return, accepting a suggested word would also pick a field.
            if (isComposingKeyEvent(event)) return
            if (event.key === 'ArrowDown') {
              event.preventDefault()
              // The list is always rendered beside the input, so the ref is set by now. It holds
              // no button when nothing was found, and the focus then stays in the input.
              list.current!.querySelector('button')?.focus()
            }
            // Fields that can't be used are passed over: if the first two are pending, Enter takes
            // the third. It works without a search too, and then takes from the fields listed for
            // the chosen group.
            const first = found.find(isUsable)
            if (event.key === 'Enter' && first) {
              // The button that opened the picker takes the focus back, and would be pressed by the same key.
              event.preventDefault()
              onPick(first)
            }
          }}
        />
        <Button variant="ghost" size="sm" onClick={onClose}>
          {t('aiCanvasEdit.cond.pickClose')} <KeyCap>Esc</KeyCap>
        </Button>
      </div>
      {mode === 'add' && !query && onQuick && catalog.quick.length > 0 && (
        <section>
          <h4>{t('aiCanvasEdit.cond.common')}</h4>
          <div className="field-picker__quick">
            {catalog.quick.map(({ id, label, leaf }) => {
              const field = findField(catalog, leaf.field.id)
              // Only a field that is known to be unusable disables its condition. One that the
              // catalog doesn't list leaves the button enabled.
              const isInert = field !== undefined && !isUsable(field)
              return (
                <Button key={id} size="xs" disabled={isInert} onClick={() => onQuick(leaf)}>
                  {isInert ? `${label} · ${t('aiCanvasEdit.cond.tagUnavailable')}` : label}
                </Button>
              )
            })}
          </div>
        </section>
      )}
      {mode !== 'gate' && query && (
        <h4>
          {t('aiCanvasEdit.cond.searchResults')} · {t('aiCanvasEdit.cond.searchAcross')}
        </h4>
      )}
      {isBrowsing && (
        <>
          {mode === 'add' && <h4>{t('aiCanvasEdit.cond.all')}</h4>}
          <FilterChips
            aria-label={t('aiCanvasEdit.cond.groupsAria')}
            options={groups.map(({ id, name }) => ({ value: id, label: name }))}
            value={chosenGroup}
            onChange={setGroup}
          />
        </>
      )}
      <div
        ref={useMergedRef(list, fieldsAsOneStop)}
        role="group"
        aria-label={t('aiCanvasEdit.cond.fieldsAria')}
        className="field-picker__list"
      >
        {sectionsOf(catalog, found, mode !== 'gate' && query !== '').map(({ name, fields }) => (
          <section key={name}>
            <h5>{name}</h5>
            {fields.map((field) => (
              <FieldOption key={field.id} field={field} query={query} onPick={onPick} />
            ))}
          </section>
        ))}
        {found.length === 0 && (
          <p className="canvas-muted">
            {query ? t('aiCanvasEdit.cond.searchNone', { q: query }) : t('aiCanvasEdit.cond.groupEmpty')}
          </p>
        )}
      </div>
    </>
  )
}

interface FieldOptionProps {
  field: CatalogField
  query: string
  onPick: (field: CatalogField) => void
}

function FieldOption({ field, query, onPick }: FieldOptionProps) {
  const { t } = useI18n()
  const { name, unit, note } = field
  // An unusable field is marked with `aria-disabled` instead of `disabled`, so the keyboard can
  // still reach it and its reason can be read. The button therefore still receives clicks, and the
  // handler has to check `canPick` itself.
  const canPick = isUsable(field)
  const alias = matchedAlias(field, query)
  return (
    <button
      type="button"
      className="field-picker__field"
      aria-disabled={!canPick || undefined}
      title={canPick ? note || undefined : undefined}
      onClick={() => canPick && onPick(field)}
    >
      <span>
        {name}
        {alias && <span className="canvas-muted"> · {t('aiCanvasEdit.cond.matched', { q: alias })}</span>}
      </span>
      {unit && <span className="canvas-muted">{unit}</span>}
      <FieldTags field={field} />
      {!canPick && <small>{reasonOf(t, field)}</small>}
    </button>
  )
}

function reasonOf(t: Translate, { status, unavailableReason }: CatalogField): string {
  // A pending field gets a common, translated text; for others the catalog brings its own reason.
  return status === 'pending' ? t('aiCanvasEdit.cond.pendingReason') : unavailableReason
}

function isOffered({ marketLevel, sortable }: CatalogField, mode: FieldPickerMode): boolean {
  // Market-level fields and the others never mix: `gate` accepts just the former, and the other
  // three modes just the latter. `sort` also requires `sortable`.
  return marketLevel === (mode === 'gate') && (mode !== 'sort' || sortable)
}

/**
 * A search looks through all groups and ignores `group`; without one, only `gate` ignores it. The
 * cap of `MOST_FOUND` applies to searches alone, so a group is listed in full.
 */
function listFields(catalog: FieldCatalog, mode: FieldPickerMode, query: string, group: string): CatalogField[] {
  if (query) {
    // A sort leaves some fields out, so the search must reach beyond its limit first.
    const limit = mode === 'sort' ? catalog.fields.length : MOST_FOUND
    // The cut to 40 has to follow the filter. If 10 of the first 40 matches were unsortable,
    // cutting first would leave a sort with 30 fields even when more matches followed.
    return searchCatalogFields(catalog, query, { gate: mode === 'gate', limit })
      .filter((field) => isOffered(field, mode))
      .slice(0, MOST_FOUND)
  }
  return catalog.fields.filter((field) => isOffered(field, mode) && (mode === 'gate' || field.group === group))
}

/** In the order in which their first fields stand. */
function sectionsOf({ groups }: FieldCatalog, fields: readonly CatalogField[], namesGroup: boolean) {
  // A `Map` keeps its keys in the order of insertion, which gives the sections their order. Fields
  // with subgroups A, B, A become A with two fields, then B with one.
  const sections = new Map<string, CatalogField[]>()
  for (const field of fields) {
    const group = groups.find(({ id }) => id === field.group)
    // A subgroup that the catalog doesn't describe is shown by its id.
    const subgroup = group?.subgroups.find(({ id }) => id === field.subgroup)?.name ?? field.subgroup
    // The name is also the key of the section. In a search the group's name goes in front, so
    // subgroups of the same name in two groups stay apart; without it they would share one
    // section.
    const name = namesGroup ? [group?.name, subgroup].filter(Boolean).join(' · ') : subgroup
    const section = sections.get(name)
    if (section) section.push(field)
    else sections.set(name, [field])
  }
  return [...sections].map(([name, members]) => ({ name, fields: members }))
}
