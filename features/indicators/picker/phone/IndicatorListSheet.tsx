/*
 * Shows the phone's searchable list of indicators and scripts, with a category sheet and a sheet
 * of actions for a row that is held down. The typed text is normalized into a query, which
 * together with the category decides the sections and the scripts. Rows act through the shared
 * toggle functions, and the new state comes back through usePickerItems. When settings take the
 * list's place, its text, category and scroll position wait in the leftList of useIndicatorScreens
 * until the next mount picks them up.
 */
import { ListFilter, Settings2, Star } from 'lucide-react'
import { useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { scrollRegionAround } from '#app/kit/focus/scrollRegion.ts'
import { SearchField } from '#app/kit/form/field/SearchField.tsx'
import { MenuItem } from '#app/kit/menu/MenuItem.tsx'
import { BottomSheet } from '#app/kit/sheet/BottomSheet.tsx'
import { INDICATOR_INFO_TEXTS } from '#chart/indicators/catalogue/indicatorTexts.ts'
import { openAnalysisSettings, useOpenAnalysis } from '#features/analyses/analysisScreens.ts'
import { openIndicatorSettings, useIndicatorScreens } from '#features/indicators/indicatorScreens.ts'
import {
  buildIndicatorSections,
  CATEGORY_LABEL_KEYS,
  isInCategory,
  type IndicatorItem,
  type PickerCategory,
} from '#features/indicators/picker/indicatorSections.ts'
import { NoIndicators } from '#features/indicators/picker/NoIndicators.tsx'
import { usePickerScripts } from '#features/indicators/picker/scripts/pickerScripts.ts'
import { ScriptList } from '#features/indicators/picker/scripts/ScriptList.tsx'
import { toggleFavorite, toggleIndicator, usePickerItems } from '#features/indicators/picker/usePickerItems.ts'
import { toSearchText } from '#packages/core/records/toSearchText.ts'
import { isFavoriteBuiltinIndicator } from '#state/workspace/charts/indicatorLists.ts'
import { IndicatorCategorySheet } from './IndicatorCategorySheet.tsx'
import { IndicatorTabRow } from './IndicatorTabRow.tsx'
import './IndicatorListSheet.css'

/** The phone's list. It steps aside while an indicator's settings are open, so that the chart shows above them. */
export function IndicatorListSheet({ open, onClose }: { open: boolean; onClose: () => void }) {
  const { t } = useI18n()
  // The selector returns a boolean, so going from one edited indicator straight to another leaves
  // the result the same.
  const isEditing = useIndicatorScreens((screens) => !!screens.editing)
  const isEditingAnalysis = useOpenAnalysis(({ type }) => type !== null)
  // The parent's open stays true while settings are shown, so the sheet returns by itself once
  // both kinds of settings are closed.
  return (
    <BottomSheet
      open={open && !isEditing && !isEditingAnalysis}
      keepMounted
      noPadding
      height={1}
      density="compact"
      title={t('toolbar.topbar.indicatorPanel')}
      onClose={onClose}
    >
      <IndicatorTab />
    </BottomSheet>
  )
}

/** Built-in indicators and scripts, to switch on and off. */
export function IndicatorTab() {
  const { t } = useI18n()
  const { items, managedItems, itemsIn, favorites, enabledTypes } = usePickerItems()
  // Read once, in the initializer: the first render needs it for the text and category below, and
  // restorePlace clears the store right after the mount. Reading it from the store on each render
  // would lose it.
  const [before] = useState(() => useIndicatorScreens.getState().leftList)
  const [text, setText] = useState(before?.text ?? '')
  const [category, setCategory] = useState<PickerCategory>(before?.category ?? 'all')
  const listRef = useRef<HTMLDivElement>(null)
  const [isChoosingCategory, setChoosingCategory] = useState(false)
  // Holds only which item was held down. Whether it is enabled or starred is looked up at each
  // render, so the action sheet shows the present state.
  const [pressed, setPressed] = useState<IndicatorItem>()
  const query = toSearchText(text)
  const sections = buildIndicatorSections({
    query,
    category,
    managedItems,
    builtinItems: items,
    favorites,
    enabledTypes,
  })
  const scriptsIn = usePickerScripts()
  // Scripts stay out of the sections and have a list of their own, so the check for an empty list
  // has to add both lengths.
  const scripts = scriptsIn(category, query)
  const isFavorite = ({ type }: IndicatorItem) => isFavoriteBuiltinIndicator(favorites, type)

  const restorePlace = useEffectEvent(() => {
    if (!before) return
    // The rows are already there, because the first render used the kept text and category. With a
    // shorter or different list the old offset would not lead to the same row.
    scrollRegionAround(listRef.current, 'y')?.scrollTo({ top: before.scrollTop })
    // A kept place serves one mount. Left in the store, it would bring an old search back at a
    // later opening.
    useIndicatorScreens.setState({ leftList: undefined })
  })
  // Runs at the unmount. As an effect event it sees the text and category of the latest render,
  // though the effect that calls it was set up only once.
  const keepPlace = useEffectEvent((list: HTMLElement) => {
    const gaveWayToSettings = useIndicatorScreens.getState().editing || useOpenAnalysis.getState().type !== null
    // Closing the list in the ordinary way keeps nothing, so the next opening starts with no text
    // and 'all'. Leaving it for settings with "ma" typed under 'trend' and 240 scrolled keeps
    // exactly those three values.
    if (!gaveWayToSettings) return
    const scrollTop = scrollRegionAround(list, 'y')?.scrollTop ?? 0
    useIndicatorScreens.setState({ leftList: { text, category, scrollTop } })
  })
  // It has to be a layout effect. Its setup runs before the browser paints, so the list does not
  // visibly jump, and its cleanup runs while the element is still in the page and has a scroll
  // position to read.
  useLayoutEffect(() => {
    // The cleanup uses this captured element, as React may have emptied the ref by then.
    const list = listRef.current!
    restorePlace()
    return () => keepPlace(list)
  }, [])

  // A managed item has no meta, so its row gets no star handler. During a search the empty message
  // is the one for 'all', whatever the category. The counts for the category sheet are asked for
  // without the query, so they give the size of a category and not the number of hits.
  return (
    <div ref={listRef} className="indicator-list">
      <div className="indicator-list__bar">
        <SearchField
          aria-label={t('configUi.indicator.search')}
          value={text}
          onChange={(event) => setText(event.target.value)}
        />
        <Button
          variant="secondary"
          icon={<Icon icon={ListFilter} />}
          aria-haspopup="dialog"
          onClick={() => setChoosingCategory(true)}
        >
          {t(CATEGORY_LABEL_KEYS[category])}
        </Button>
      </div>
      {sections.map(({ id, titleKey, items: rows }) => (
        <section key={id}>
          {titleKey && <h3 className="indicator-list__title">{t(titleKey)}</h3>}
          <ul>
            {rows.map((item) => (
              <IndicatorTabRow
                key={item.type}
                item={item}
                enabled={enabledTypes.has(item.type)}
                favorited={isFavorite(item)}
                onToggle={() => toggleIndicator(item.type)}
                onFavorite={item.meta && (() => toggleFavorite(item.type))}
                onSettings={() => openSettingsOf(item.type)}
                onLongPress={() => setPressed(item)}
              />
            ))}
          </ul>
        </section>
      ))}
      <ScriptList items={scripts} offersNew={!query && (category === 'all' || category === 'scripts')} />
      {sections.length + scripts.length === 0 && <NoIndicators category={query ? 'all' : category} />}
      {isChoosingCategory && (
        <IndicatorCategorySheet
          category={category}
          countOf={(other) =>
            itemsIn(other).length +
            scriptsIn(other).length +
            managedItems.filter((item) => isInCategory(item, other, { favorites, enabledTypes })).length
          }
          onSelect={setCategory}
          onClose={() => setChoosingCategory(false)}
        />
      )}
      {pressed && (
        <RowActions
          item={pressed}
          isEnabled={enabledTypes.has(pressed.type)}
          isFavorite={isFavorite(pressed)}
          onClose={() => setPressed(undefined)}
        />
      )}
    </div>
  )
}

/** Each of the two passes over the types of the other. */
function openSettingsOf(type: string): void {
  openIndicatorSettings(type)
  openAnalysisSettings(type)
}

interface RowActionsProps {
  item: IndicatorItem
  isEnabled: boolean
  isFavorite: boolean
  onClose: () => void
}

/** What a long press offers. A phone has no hover card, so the reading of the indicator stands here too. */
function RowActions({
  item: { type, label, desc, hasSettings, meta },
  isEnabled,
  isFavorite,
  onClose,
}: RowActionsProps) {
  const { t } = useI18n()

  function edit(): void {
    onClose()
    // toggleIndicator flips the state, so without this check an indicator that is already on would
    // be switched off just as its settings open.
    if (!isEnabled) toggleIndicator(type)
    openSettingsOf(type)
  }

  function star(): void {
    onClose()
    toggleFavorite(type)
  }

  // The volume display has no settings and so offers only the star, while a managed tool has no
  // meta and offers only its settings. The text falls back to the short description where no usage
  // is written.
  return (
    <BottomSheet open density="compact" title={label} onClose={onClose}>
      <p className="indicator-list__usage">{INDICATOR_INFO_TEXTS.get(type)?.usage ?? desc}</p>
      <div role="menu" aria-label={label}>
        {hasSettings && (
          <MenuItem
            icon={<Icon icon={Settings2} />}
            label={t(isEnabled ? 'configUi.indicator.editParams' : 'configUi.indicator.addAndEdit')}
            onClick={edit}
          />
        )}
        {meta && (
          <MenuItem
            icon={<Icon icon={Star} />}
            label={t(isFavorite ? 'configUi.common.favoriteRemove' : 'configUi.common.favoriteAdd')}
            onClick={star}
          />
        )}
      </div>
    </BottomSheet>
  )
}
