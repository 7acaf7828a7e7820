// The parts of which every list of the gallery is made.
import type { ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { SearchField } from '#app/kit/form/field/SearchField.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import type { ScriptKind } from '#packages/core/wire/scriptSync.ts'
import { communityKindLabels } from '#scripts/community/communityLabels.ts'

/**
 * Handed to the field as its limit. The change handler does not shorten the text itself.
 */
const MAX_SEARCH_LENGTH = 100

interface GalleryRowProps {
  kind: ScriptKind
  title: string
  /** They stand after the title. */
  marks?: ReactNode
  /**
   * When it is missing or empty, neither the line nor its tooltip is drawn.
   */
  description?: string
  /**
   * Empty texts are dropped before joining, so "a", "" and "b" read "a · b" without a doubled dot.
   */
  facts: readonly string[]
  /** Without it the row's body opens nothing. */
  open?: { label: string; run: () => void }
  /** The row's buttons. */
  children?: ReactNode
}

/**
 * The buttons in `children` stand beside the clickable body, so a click on them does not open the
 * row. `marks` stand inside it, and a click on them bubbles to `open` unless they stop it. The
 * title button must get no handler that calls `run`, or one click would run it twice.
 */
export function GalleryRow({ kind, title, marks, description, facts, open, children }: GalleryRowProps) {
  return (
    <li className="gallery-row">
      {/* The whole body takes a click. The keyboard reaches it by the title, whose click bubbles here. */}
      <div className="gallery-row__body" onClick={open?.run}>
        <span className="gallery-row__head">
          {open ? (
            <button type="button" className="gallery-row__title" aria-label={open.label}>
              {title}
            </button>
          ) : (
            <span className="gallery-row__title">{title}</span>
          )}
          <Badge>{communityKindLabels(kind).kindLabel}</Badge>
          {marks}
        </span>
        {description && (
          <Tooltip content={description} placement="bottom-start">
            <span className="gallery-row__line gallery-row__description">{description}</span>
          </Tooltip>
        )}
        <span className="gallery-row__line gallery-row__facts">{facts.filter(Boolean).join(' · ')}</span>
      </div>
      {children}
    </li>
  )
}

/**
 * The type follows the list that is passed: without the empty text among `kinds`, neither `value`
 * nor `onChange` can carry it.
 */
interface KindChoiceProps<Kind extends ScriptKind | ''> {
  /** The empty text stands for all kinds. */
  kinds: readonly Kind[]
  value: Kind
  onChange: (kind: Kind) => void
}

/**
 * Takes only `kinds` for itself and passes the value and the handler on unchanged, so the caller
 * owns the selection. The options keep the order of the list.
 */
export function KindChoice<Kind extends ScriptKind | ''>({ kinds, ...choice }: KindChoiceProps<Kind>) {
  const { t } = useI18n()
  // The empty text is falsy and so gets the label for all kinds, without a lookup among the kind
  // labels.
  const labelOf = (kind: Kind) => (kind ? communityKindLabels(kind).kindLabel : t('accountUi.community.common.all'))
  return (
    <Segmented
      {...choice}
      aria-label={t('accountUi.community.gallery.kindFilterAria')}
      options={kinds.map((value) => ({ value, label: labelOf(value) }))}
    />
  )
}

interface GallerySearchProps {
  label: string
  value: string
  onChange: (text: string) => void
}

/**
 * Holds no text of its own: the caller must feed each change back through `value`. The event is
 * unwrapped here, so `onChange` gets the plain text.
 */
export function GallerySearch({ label, value, onChange }: GallerySearchProps) {
  return (
    <SearchField
      className="gallery-toolbar__search"
      maxLength={MAX_SEARCH_LENGTH}
      aria-label={label}
      value={value}
      onChange={(event) => onChange(event.target.value)}
    />
  )
}
