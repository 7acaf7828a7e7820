/*
 * Lists the conditions that can be added to an alert and hands a new card to the owner when one is
 * clicked. The catalogue is rebuilt at each render from the texts and the default price, then
 * narrowed by category or search. Only those two choices are kept here; the cards belong to the
 * owner and come back through `picks`, from which the counts are made.
 */
import { Plus } from 'lucide-react'
import { Fragment, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { SearchField } from '#app/kit/form/field/SearchField.tsx'
import { holdsSearchText, toSearchText } from '#packages/core/records/toSearchText.ts'
import { buildCatalog, CATALOG_CATEGORIES, type AlertCatalogItem } from './catalog.ts'
import type { AlertPick } from './conditionForms.ts'

interface AlertConditionPickerProps {
  picks: readonly AlertPick[]
  /** The text that a new price card starts with. */
  defaultPrice: string
  onAdd: (pick: AlertPick) => void
}

/** The catalogue of conditions. It starts on the first card's category, and a search spans all of them. */
export function AlertConditionPicker({ picks, defaultPrice, onAdd }: AlertConditionPickerProps) {
  const { t } = useI18n()
  const catalog = buildCatalog(t, defaultPrice)
  // Read at the first render only, so cards added later don't move the user to another category.
  // Without a card, or with one the catalogue doesn't list, it is 'indicator'.
  const [category, setCategory] = useState<AlertCatalogItem['category']>(
    catalog.find(({ key }) => key === picks[0]?.catalogKey)?.category ?? 'indicator',
  )
  const [search, setSearch] = useState('')
  const sought = toSearchText(search)
  // A search looks at the translated labels and leaves `category` alone, so clearing the field
  // brings the former category back.
  const shown = catalog.filter((item) => (sought ? holdsSearchText(item.label, sought) : item.category === category))
  return (
    <div className="alert-picker">
      <Segmented
        fullWidth
        aria-label={t('panelExtras.alertCreate.pickerCategories')}
        options={CATALOG_CATEGORIES.map((value) => ({ value, label: t(`panelExtras.alertCreate.category.${value}`) }))}
        value={sought ? undefined : category}
        onChange={(chosen) => {
          // The search has to be emptied too, since it would otherwise go on overriding the chosen
          // category.
          setCategory(chosen)
          setSearch('')
        }}
      />
      <SearchField
        aria-label={t('panelExtras.alertCreate.pickerSearchLabel')}
        placeholder={t('panelExtras.alertCreate.pickerSearch')}
        value={search}
        onChange={({ target }) => setSearch(target.value)}
      />
      <div className="alert-picker__list">
        {shown.length === 0 && <p className="alert-editor__note">{t('panelExtras.alertCreate.pickerEmpty')}</p>}
        {shown.map(({ key, label, groupKey, create }, index) => {
          const count = picks.filter(({ catalogKey }) => catalogKey === key).length
          // A group's heading is drawn where its key differs from that of the item before, so the
          // items of a group must be neighbours in the catalogue.
          return (
            <Fragment key={key}>
              {groupKey && groupKey !== shown[index - 1]?.groupKey && <h3>{t(groupKey)}</h3>}
              <button
                type="button"
                className="alert-picker__item"
                aria-label={`${t('panelExtras.alertCreate.pickerAdd')} ${label}`}
                onClick={() => onAdd(create())}
              >
                <span className="alert-picker__label">{label}</span>
                {count > 0 && <small>{t('panelExtras.alertCreate.pickerAddedCount', { count })}</small>}
                <Icon icon={Plus} size="sm" />
              </button>
            </Fragment>
          )
        })}
      </div>
    </div>
  )
}
