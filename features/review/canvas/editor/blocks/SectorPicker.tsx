/*
 * Lets the user find a sector by typing, with the browser's own suggestions as a help. A text
 * equal to a name is taken at once; other text is judged when the field is left or Enter is
 * pressed. If it then points to one sector, that one is picked, and otherwise the text is kept as
 * unmatched and similar sectors are offered as buttons. Only pick reports a sector to the caller,
 * and each way of choosing ends there.
 */
import { useId, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { useStateOf } from '#app/kit/useStateOf.ts'
import type { NamedValue } from '#packages/core/canvas/FieldCatalog.ts'
import { toSearchText } from '#packages/core/records/toSearchText.ts'

/**
 * Limits the buttons offered for an unmatched text, not the browser's list.
 */
const MOST_CANDIDATES = 8

interface SectorPickerProps {
  sectors: readonly NamedValue[]
  value: string
  /** What to show for a sector that is no longer offered. */
  fallbackLabel: string | undefined
  onChange: (value: string) => void
}

/** A sector by its name, which may be typed in part. */
export function SectorPicker({ sectors, value, fallbackLabel, onChange }: SectorPickerProps) {
  const { t } = useI18n()
  const listId = useId()
  // Falls back step by step: the name on offer, the label for a sector no longer offered, and at
  // last the bare value.
  const shown = sectors.find((sector) => sector.value === value)?.label ?? fallbackLabel ?? value
  const [typed, setTyped] = useStateOf<string | undefined>(shown, undefined)
  // The text that led to no single sector. It is empty while typing, so suggestions and the error
  // appear only after the field was settled.
  const [unmatched, setUnmatched] = useState('')
  const candidates = unmatched ? sectorsLike(sectors, unmatched) : []

  // Picking the present sector again just resets the field and reports no change.
  function pick(sector: NamedValue): void {
    setTyped(undefined)
    setUnmatched('')
    if (sector.value !== value) onChange(sector.value)
  }
  // A choice from the datalist arrives as an ordinary change event, so an exact name has to be
  // picked here for it to take effect without leaving the field.
  function type(text: string): void {
    setTyped(text)
    setUnmatched('')
    const exact = sectors.find(({ label }) => label === text)
    if (exact) pick(exact)
  }
  function settle(): void {
    const text = (typed ?? shown).trim()
    // An emptied field isn't a choice of no sector: it goes back to the name shown before.
    if (!text || text === shown) {
      setTyped(undefined)
      return
    }
    // A sector that only shares letters with the text is one to ask about.
    const found = sectorsContaining(sectors, text)
    // An equal name wins even if others match too; otherwise the match must be the only one. With
    // 'Bank' and 'Banking', 'ing' picks 'Banking', but 'Banki' contains the one and is contained
    // in the other, so both are offered.
    const match =
      found.find(({ label }) => toSearchText(label) === toSearchText(text)) ?? (found.length === 1 ? found[0] : null)
    if (match) pick(match)
    else setUnmatched(text)
  }
  return (
    <div className="sector-picker">
      <Input
        label={t('aiCanvasEdit.scope.sectorPick')}
        list={listId}
        autoComplete="off"
        data-first-field
        disabled={sectors.length === 0}
        value={typed ?? shown}
        error={unmatched && candidates.length === 0 && t('aiCanvasEdit.scope.sectorNone', { text: unmatched })}
        onFocus={({ target }) => target.select()}
        onChange={({ target }) => type(target.value)}
        onBlur={settle}
        onKeyDown={(event) => {
          if (event.key === 'Enter' && !isComposingKeyEvent(event)) settle()
        }}
      />
      <datalist id={listId}>
        {sectors.map((sector) => (
          <option key={sector.value} value={sector.label} />
        ))}
      </datalist>
      {sectors.length === 0 && <p className="canvas-muted">{t('aiCanvasEdit.scope.sectorNotReady')}</p>}
      {candidates.length > 0 && (
        <div role="group" aria-label={t('aiCanvasEdit.scope.didYouMean')} className="canvas-pills">
          <span className="canvas-muted">{t('aiCanvasEdit.scope.didYouMean')}</span>
          {candidates.map((sector) => (
            <Button key={sector.value} size="xs" onClick={() => pick(sector)}>
              {sector.label}
            </Button>
          ))}
        </div>
      )}
    </div>
  )
}

/** Those whose name contains the text, or is contained in it. */
function sectorsContaining(sectors: readonly NamedValue[], text: string): NamedValue[] {
  // Works in both directions, so that 'Oil' finds 'Oil and gas', and so does the longer 'Oil and
  // gas shares'.
  const wanted = toSearchText(text)
  return sectors.filter(({ label }) => toSearchText(label).includes(wanted) || wanted.includes(toSearchText(label)))
}

/** Those that contain the text, or else those that share characters with it. */
function sectorsLike(sectors: readonly NamedValue[], text: string): NamedValue[] {
  const containing = sectorsContaining(sectors, text)
  if (containing.length > 0) return containing.slice(0, MOST_CANDIDATES)
  const wanted = toSearchText(text)
  // Counts distinct characters of the text that occur anywhere in the name, whatever their order.
  const sharedOf = ({ label }: NamedValue) =>
    [...new Set(wanted)].filter((character) => toSearchText(label).includes(character)).length
  // Half of the distinct characters, rounded up, must be shared. 'steel' has four, so two are
  // needed, and 'metals' with all four is offered; a text with five needs three.
  const least = Math.ceil(new Set(wanted).size / 2)
  // The filter makes a new array, so sorting doesn't reorder the caller's list. Sectors with equal
  // counts keep the order they had.
  return sectors
    .filter((sector) => sharedOf(sector) >= Math.max(1, least))
    .sort((one, other) => sharedOf(other) - sharedOf(one))
    .slice(0, MOST_CANDIDATES)
}
