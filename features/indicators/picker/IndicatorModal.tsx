/*
 * Shows the indicator picker as a dialog with a search field, categories with counts, and one list
 * of rows. `Catalogue` keeps the text, the category and the cursor in one state and derives the
 * rest on render: the visible rows, and from them the flat `choices` that the keys walk. The
 * status line, the mark and Enter all use the same `current` choice. Rows report their focus back
 * through `pointAt`, which moves the cursor. Toggling leaves the cursor as it is, and the next
 * render finds the row again by its id or falls back to its last place.
 */
import { Activity, ChartColumn, Check, Code, Gauge, Gem, LayoutList, Star, TrendingUp, Users } from 'lucide-react'
import { useCallback, useEffect, useId, useRef, useState, type KeyboardEvent } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon, type Glyph } from '#app/kit/button/Icon.tsx'
import { Dialog } from '#app/kit/dialog/Dialog.tsx'
import { DialogContent } from '#app/kit/dialog/DialogContent.tsx'
import { DialogCloseButton, DialogHeader, DialogTitle } from '#app/kit/dialog/dialogParts.tsx'
import { FilmButton } from '#app/kit/film/Film.tsx'
import { SearchField } from '#app/kit/form/field/SearchField.tsx'
import { isComposingKeyEvent, typeInField } from '#app/kit/interaction/keyEvents.ts'
import { hasPagePart } from '#app/platform/pageParts.ts'
import { teachVideoCategoryState } from '#features/education/videos/teachVideoScreen.ts'
import { useDrawnColors } from '#features/indicators/useDrawnColors.ts'
import { getIndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { toSearchText } from '#packages/core/records/toSearchText.ts'
import { filmPosterUrl, filmUrl } from '#packages/core/wire/teachVideos.ts'
import type { CommunityScript } from '#packages/core/wire/community.ts'
import { installedCopyOf } from '#scripts/community/communityInstallService.ts'
import { useCommunityMarket } from '#scripts/community/useCommunityMarket.ts'
import type { StrategyCatalogItem } from '#scripts/library/catalog/catalogItems.ts'
import { isFavoriteBuiltinIndicator } from '#state/workspace/charts/indicatorLists.ts'
import { IndicatorRow } from './IndicatorRow.tsx'
import { CATEGORY_LABEL_KEYS, rankItems, type IndicatorItem, type PickerCategory } from './indicatorSections.ts'
import { HoverCard, type HoverCardHandle } from './IndicatorTooltip.tsx'
import { NoIndicators } from './NoIndicators.tsx'
import { CommunityList } from './scripts/CommunityList.tsx'
import { isClosedToUser, toggleCommunityScript } from './scripts/communityScripts.ts'
import { toggleScript, usePickerScripts } from './scripts/pickerScripts.ts'
import { ScriptList } from './scripts/ScriptList.tsx'
import { toggleIndicator, usePickerItems } from './usePickerItems.ts'
import './IndicatorModal.css'

/**
 * The order is that of the buttons. Each id also needs a label in `CATEGORY_LABEL_KEYS`.
 */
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
  ['community', Users],
]
/**
 * Signed steps through the list. A step of 0 would count as no entry in `handleKey`, which tests
 * for a truthy value.
 */
const ROWS_BY_KEY: Record<string, number> = { ArrowDown: 1, ArrowUp: -1, PageDown: 10, PageUp: -10 }

/** A row that the arrows reach and Enter toggles. */
interface Choice {
  /**
   * An indicator's type or a script's id. Both share one list and `findIndex` takes the first
   * match, so they must not collide.
   */
  id: string
  label: string
  isActive: boolean
  /** Enter only tells why it can't be added. */
  isClosed?: boolean
  toggle: () => void
}

interface IndicatorModalProps {
  isOpen: boolean
  onClose: () => void
  /**
   * Called with the type of a built-in indicator. `IndicatorPicker` closes the dialog here before
   * it opens the settings.
   */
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
          {teachVideoCategoryState('indicators') !== 'empty' && (
            <FilmButton
              title={t('chartMisc.tutorial.video')}
              label={t('chartMisc.tutorial.video')}
              src={filmUrl('learning-indicators')}
              poster={filmPosterUrl('learning-indicators')}
            />
          )}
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
  // One state, so that a click on a category changes all three in a single update. An empty cursor
  // stands for the first row, which makes Enter take the best match after typing.
  const [{ text, category, cursor }, setView] = useState({ text: '', category: 'all' as PickerCategory, cursor: '' })
  // A search covers every category but the community, which is searched only while it is chosen.
  const isCommunity = category === 'community'
  const market = useCommunityMarket('indicator', isCommunity, text)
  // Empty for the community, whose search gets the raw text through the market instead.
  const query = isCommunity ? '' : toSearchText(text)
  // Ranking runs over all items and not over the category's own, which is why typing also switches
  // the category to "all".
  const shown = query ? rankItems(items, query) : itemsIn(category)
  const scriptsIn = usePickerScripts()
  const scripts = scriptsIn(category, query)
  const offersNewScript = !query && (category === 'all' || category === 'scripts')
  // Must keep the order in which the rows are drawn, built-ins before scripts, because `handleKey`
  // uses an index from here to pick a button from the list.
  const choices = isCommunity
    ? market.scripts.map(communityChoice)
    : [...shown.map((item) => builtinChoice(item, enabledTypes)), ...scripts.map(scriptChoice)]
  // A row that goes, as among the active ones, leaves its place to the next, or else to the one before.
  const [place, setPlace] = useState(0)
  // -1 when the cursor is empty or its row has gone.
  const found = choices.findIndex(({ id }) => id === cursor)
  // Setting state during render makes React render again at once. The comparison with `place` ends
  // that after one round.
  if (found >= 0 && found !== place) setPlace(found)
  // With three rows and the cursor on the second, `place` is 1; once that row goes, min(1, 1)
  // marks the former third. From the last row, `place` is 2 and min(2, 1) marks the one before.
  const left = cursor ? Math.min(place, choices.length - 1) : 0
  // Undefined when there are no choices, so every use has to allow for that.
  const current: Choice | undefined = choices[found >= 0 ? found : left]
  const drawnColorsOf = useDrawnColors()
  const fieldRef = useRef<HTMLInputElement>(null)
  const listRef = useRef<HTMLDivElement>(null)
  const cardRef = useRef<HoverCardHandle>(null)
  const statusId = useId()
  // Keeps its identity between renders, without which the memo of `IndicatorRow` would be of no
  // use.
  const pointAt = useCallback((id: string) => setView((view) => ({ ...view, cursor: id })), [])

  // Runs when the marked row changes or the list around it does. "nearest" leaves a row alone that
  // is already in full view.
  useEffect(() => {
    const row = listRef.current?.querySelector('[data-current]')
    // A press on a row at the list's edge focuses it. If the row then moved, the press would miss its button.
    if (!row?.contains(document.activeElement)) row?.scrollIntoView({ block: 'nearest' })
  }, [current?.id, query, category])

  function handleKey(event: KeyboardEvent): void {
    // While an input method composes a word, Enter and the arrows belong to it.
    if (isComposingKeyEvent(event)) return
    // The search field and the list share this handler, and `currentTarget` tells which of them
    // received the key.
    const isInSearch = event.currentTarget !== listRef.current
    // A script's name is being edited.
    if (!isInSearch && event.target instanceof HTMLInputElement) return
    const rows = ROWS_BY_KEY[event.key]
    if (rows && current) {
      // Stops at the ends and doesn't wrap: PageDown from index 3 of 8 rows gives 13, clamped to
      // 7.
      const next = clamp(choices.indexOf(current) + rows, 0, choices.length - 1)
      pointAt(choices[next]!.id)
      // In the list the focus moves along with the mark. From the search field it stays put, so
      // that typing can go on.
      if (!isInSearch) listRef.current?.querySelectorAll<HTMLElement>('.indicator-row__toggle')[next]?.focus()
    } else if (event.key === 'Enter' && isInSearch && current) {
      // A held Enter would switch the row on and off in turn. Its repeats are still swallowed
      // below.
      if (!event.repeat) current.toggle()
    } else return
    // Reached only by handled keys, which would otherwise move the caret or scroll. Enter in the
    // list has returned by now and presses the focused button.
    event.preventDefault()
  }

  // The counts ask for each category without the query, so they stay whole during a search, and a
  // community total of 0 shows no number. Scrolling moves the rows under a resting pointer, so it
  // reports no hovered row. The key on `HoverCard` remounts it for a new category or query, which
  // drops a card whose row may be gone.
  return (
    <>
      <SearchField
        ref={fieldRef}
        size="lg"
        className="indicator-modal__search"
        autoFocus
        aria-label={t('configUi.indicator.search')}
        aria-describedby={statusId}
        value={text}
        onChange={(event) =>
          setView({ text: event.target.value, category: isCommunity ? category : 'all', cursor: '' })
        }
        onKeyDown={handleKey}
      />
      <span id={statusId} className="sr-only" role="status">
        {current &&
          (current.isClosed
            ? t('configUi.common.scriptSourceHidden')
            : t(current.isActive ? 'configUi.indicator.enterRemoves' : 'configUi.indicator.enterAdds', {
                name: current.label,
              }))}
      </span>
      <div className="indicator-modal__columns" onKeyDown={(event) => typeInField(event, fieldRef.current)}>
        <nav className="indicator-modal__categories" aria-label={t('shellUi.mobileIndicator.categoryMenu')}>
          {CATEGORIES.filter(([id]) => id !== 'community' || hasPagePart('community-scripts')).map(([id, icon]) => (
            <PickerCategoryButton
              key={id}
              active={id === category}
              icon={icon}
              label={t(CATEGORY_LABEL_KEYS[id])}
              count={
                id === 'community' ? market.totalFromCloud || undefined : itemsIn(id).length + scriptsIn(id).length
              }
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
              isCurrent={item.type === current?.id}
              cardRef={cardRef}
              onFocus={pointAt}
              onEdit={onEdit}
            />
          ))}
          <ScriptList items={scripts} offersNew={offersNewScript} cursor={{ id: current?.id, moveTo: pointAt }} />
          {isCommunity ? (
            <CommunityList market={market} cursor={{ id: current?.id, moveTo: pointAt }} />
          ) : (
            choices.length === 0 && <NoIndicators category={category} />
          )}
        </div>
      </div>
      <HoverCard ref={cardRef} key={`${category}:${query}`} />
    </>
  )
}

function builtinChoice({ type, label }: IndicatorItem, enabledTypes: ReadonlySet<string>): Choice {
  return { id: type, label, isActive: enabledTypes.has(type), toggle: () => toggleIndicator(type) }
}

function scriptChoice(item: StrategyCatalogItem): Choice {
  // Any lifecycle other than "active" counts as off.
  return { id: item.id, label: item.title, isActive: item.lifecycle === 'active', toggle: () => toggleScript(item) }
}

function communityChoice(script: CommunityScript): Choice {
  const { id, title: label } = script
  // The state is that of the user's installed copy; without a copy it is off.
  const isActive = installedCopyOf(id)?.lifecycle === 'active'
  // `handleKey` calls this for a closed script too, without looking at `isClosed`. The result is
  // not awaited.
  return { id, label, isActive, isClosed: isClosedToUser(script), toggle: () => void toggleCommunityScript(id) }
}

interface PickerCategoryButtonProps {
  active: boolean
  icon: Glyph
  label: string
  /** Absent while it is not known. */
  count: number | undefined
  onClick: () => void
}

/**
 * An unknown count still leaves its empty span, so the button keeps three children.
 */
function PickerCategoryButton({ active, icon, label, count, onClick }: PickerCategoryButtonProps) {
  return (
    <button type="button" className="indicator-modal__category" aria-pressed={active} onClick={onClick}>
      <Icon icon={icon} />
      <span>{label}</span>
      <span>{count}</span>
    </button>
  )
}
