import { Activity, ChartColumn, Check, Code, Gauge, Gem, LayoutList, Search, Star, TrendingUp } from 'lucide-react'
import { useCallback, useEffect, useId, useRef, useState, type KeyboardEvent } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon, type Glyph } from '#app/kit/button/Icon.tsx'
import { Dialog } from '#app/kit/dialog/Dialog.tsx'
import { DialogContent } from '#app/kit/dialog/DialogContent.tsx'
import { DialogCloseButton, DialogHeader, DialogTitle } from '#app/kit/dialog/dialogParts.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { useDrawnColors } from '#features/indicators/useDrawnColors.ts'
import { getIndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { isFavoriteBuiltinIndicator } from '#state/workspace/charts/indicatorLists.ts'
import { IndicatorRow } from './IndicatorRow.tsx'
import { toSearchQuery } from './indicatorSearch.ts'
import { CATEGORY_LABEL_KEYS, rankItems, type IndicatorItem, type PickerCategory } from './indicatorSections.ts'
import { HoverCard, type HoverCardHandle } from './IndicatorTooltip.tsx'
import { NoIndicators } from './NoIndicators.tsx'
import { toggleScript, usePickerScripts } from './scripts/pickerScripts.ts'
import { ScriptList } from './scripts/ScriptList.tsx'
import { toggleIndicator, usePickerItems } from './usePickerItems.ts'
import './IndicatorModal.css'

const CATEGORIES: readonly [PickerCategory, Glyph][] = [
  ['all', LayoutList],
  ['active', Check],
  ['favorites', Star],
  ['core', Gem],
  ['trend', TrendingUp],
  ['momentum', Gauge],
  ['volume', ChartColumn],
  ['volatility', Activity],
  ['scripts', Code],
]
const ROWS_BY_KEY: Record<string, number> = { ArrowDown: 1, ArrowUp: -1, PageDown: 10, PageUp: -10 }

interface IndicatorModalProps {
  isOpen: boolean
  onClose: () => void
  setEditingIndicator: (type: string) => void
}

/** Type, move with the arrows, and Enter switches an indicator on or off. The dialog stays open for the next one. */
export function IndicatorModal({ isOpen, onClose, setEditingIndicator }: IndicatorModalProps) {
  const { t } = useI18n()
  return (
    <Dialog open={isOpen} onOpenChange={onClose}>
      <DialogContent size="lg" className="indicator-modal">
        <DialogHeader>
          <DialogTitle>{t('toolbar.topbar.indicatorPanel')}</DialogTitle>
          <DialogCloseButton />
        </DialogHeader>
        <Catalogue onEdit={setEditingIndicator} />
      </DialogContent>
    </Dialog>
  )
}

function Catalogue({ onEdit }: { onEdit: (type: string) => void }) {
  const { t } = useI18n()
  const { items, itemsIn, favorites, enabledTypes } = usePickerItems()
  const [{ text, category, cursor }, setView] = useState({ text: '', category: 'all' as PickerCategory, cursor: '' })
  const query = toSearchQuery(text)
  const shown = query ? rankItems(items, query) : itemsIn(category)
  const scriptsIn = usePickerScripts()
  const scripts = scriptsIn(category, query)
  const offersNewScript = !query && (category === 'all' || category === 'scripts')
  const current: IndicatorItem | undefined = shown.find(({ type }) => type === cursor) ?? shown[0]
  const drawnColorsOf = useDrawnColors()
  const listRef = useRef<HTMLDivElement>(null)
  const cardRef = useRef<HoverCardHandle>(null)
  const statusId = useId()

  useEffect(() => {
    listRef.current?.querySelector('[data-current]')?.scrollIntoView({ block: 'nearest' })
  }, [current, query, category])

  function handleKey(event: KeyboardEvent): void {
    if (isComposingKeyEvent(event)) return
    const isInSearch = event.target instanceof HTMLInputElement
    const rows = ROWS_BY_KEY[event.key]
    if (rows && current) {
      const next = clamp(shown.indexOf(current) + rows, 0, shown.length - 1)
      setView({ text, category, cursor: shown[next]!.type })
      if (!isInSearch) listRef.current?.children[next]?.querySelector<HTMLElement>('.indicator-row__toggle')?.focus()
    } else if (event.key === 'Enter' && isInSearch && current) {
      if (!event.repeat) toggleIndicator(current.type)
    } else if (event.key === 'Enter' && isInSearch && query && scripts[0]) {
      if (!event.repeat) toggleScript(scripts[0])
    } else return
    event.preventDefault()
  }

  const pointAt = useCallback(({ type }: IndicatorItem) => setView((view) => ({ ...view, cursor: type })), [])

  return (
    <>
      <Input
        size="lg"
        className="indicator-modal__search"
        autoFocus
        clearable
        fullWidth
        autoComplete="off"
        spellCheck={false}
        prefix={<Icon icon={Search} />}
        aria-label={t('configUi.indicator.search')}
        aria-describedby={statusId}
        placeholder={t('configUi.indicator.search')}
        value={text}
        onChange={(event) => setView({ text: event.target.value, category: 'all', cursor: '' })}
        onKeyDown={handleKey}
      />
      <span id={statusId} className="indicator-modal__status" role="status">
        {current &&
          t(enabledTypes.has(current.type) ? 'configUi.indicator.enterRemoves' : 'configUi.indicator.enterAdds', {
            name: current.label,
          })}
      </span>
      <div className="indicator-modal__columns">
        <nav className="indicator-modal__categories" aria-label={t('shellUi.mobileIndicator.categoryMenu')}>
          {CATEGORIES.map(([id, icon]) => (
            <PickerCategoryButton
              key={id}
              active={id === category}
              icon={icon}
              label={t(CATEGORY_LABEL_KEYS[id])}
              count={itemsIn(id).length + scriptsIn(id).length}
              onClick={() => setView({ text: '', category: id, cursor: '' })}
            />
          ))}
        </nav>
        <div
          ref={listRef}
          className="indicator-modal__list"
          onKeyDown={handleKey}
          onScroll={() => cardRef.current?.hover()}
        >
          {shown.map((item) => (
            <IndicatorRow
              key={item.type}
              item={item}
              color={drawnColorsOf(item.type, getIndicatorMeta(item.type)?.defaultColors.slice(0, 1) ?? [])[0]}
              isActive={enabledTypes.has(item.type)}
              isFavorite={isFavoriteBuiltinIndicator(favorites, item.type)}
              isCurrent={item === current}
              cardRef={cardRef}
              onFocus={pointAt}
              onEdit={onEdit}
            />
          ))}
          <ScriptList items={scripts} offersNew={offersNewScript} />
          {shown.length + scripts.length === 0 && <NoIndicators category={category} />}
        </div>
      </div>
      <HoverCard ref={cardRef} key={`${category}:${query}`} />
    </>
  )
}

interface PickerCategoryButtonProps {
  active: boolean
  icon: Glyph
  label: string
  count: number
  onClick: () => void
}

function PickerCategoryButton({ active, icon, label, count, onClick }: PickerCategoryButtonProps) {
  return (
    <button type="button" className="indicator-modal__category" aria-pressed={active} onClick={onClick}>
      <Icon icon={icon} />
      <span>{label}</span>
      <span>{count}</span>
    </button>
  )
}
