/*
 * Offers the drawing tools in a bottom sheet with a search field on top. While the query is blank
 * it shows sections for starred, recent, basic and remaining tools; otherwise one section of
 * search results replaces them all. A pick in any grid goes up through the same callback, which
 * reports the type and then closes the sheet. Starred and recent tools are read live from the
 * store, while the list of tools is taken once per mount.
 */
import { Search } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { SearchField } from '#app/kit/form/field/SearchField.tsx'
import { BottomSheet } from '#app/kit/sheet/BottomSheet.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import {
  listDrawingTools,
  uniqueDrawingTools,
  type DrawingToolEntry,
} from '#chart/drawings/catalogue/drawingToolCatalog.ts'
import { searchDrawingTools } from '#features/drawings/searchDrawingTools.ts'
import { useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import { BASIC_DRAWING_TOOL_TYPES } from './basicDrawingTools.ts'
import { DrawingToolGrid } from './DrawingToolGrid.tsx'

/** Of the visible height. */
const CATALOG_HEIGHT = 0.78

interface MobileDrawingCatalogSheetProps {
  open: boolean
  onClose: () => void
  onSelect: (type: string) => void
}

/** Every drawing tool: the starred and the recent ones first, then all by use. */
export function MobileDrawingCatalogSheet({ open, onClose, onSelect }: MobileDrawingCatalogSheetProps) {
  const { t } = useI18n()
  return (
    <BottomSheet
      open={open}
      onClose={onClose}
      title={t('shellUi.mobileDrawingCatalog.sheetTitle')}
      ariaLabel={t('shellUi.mobileDrawingCatalog.sheetAria')}
      height={CATALOG_HEIGHT}
      autoFocus={false}
      upright
    >
      <Catalog
        onSelect={(type) => {
          // The caller hears of the pick before the sheet is closed, so its handler runs while the
          // sheet still counts as open.
          onSelect(type)
          onClose()
        }}
      />
    </BottomSheet>
  )
}

function Catalog({ onSelect }: Pick<MobileDrawingCatalogSheetProps, 'onSelect'>) {
  const { t } = useI18n()
  const [query, setQuery] = useState('')
  // The initializer runs once per mount, so typing does not build the list again. The cursor is
  // left out here, and so from the search results and the basic and professional sections too.
  const [tools] = useState(() => listDrawingTools().filter(({ type }) => type !== 'cursor'))
  // The selector returns the stored array itself and the conversion to catalogue entries happens
  // outside it. A selector that built a new array on each call would look changed to the store
  // every time.
  const favorites = uniqueDrawingTools(useDrawingsStore((state) => state.favoriteTools))
  const recent = uniqueDrawingTools(useDrawingsStore((state) => state.recentTools))
  // Splits the list in two without overlap: each tool is either basic or professional. A starred
  // or recent tool still appears in its own section as well, so one tool can have several buttons.
  const isBasic = ({ type }: DrawingToolEntry) => BASIC_DRAWING_TOOL_TYPES.includes(type)
  // Null means no search is on, and an empty array means a search without hits, which shows the
  // empty state. A query of only spaces counts as none.
  const found = query.trim() ? searchDrawingTools(tools, query) : null
  // Filtering keeps the order of the catalogue, not that of the list of basic types.
  const basic = tools.filter(isBasic)

  return (
    <div className="drawing-catalog">
      <SearchField
        aria-label={t('shellUi.mobileDrawingCatalog.searchAria')}
        placeholder={t('shellUi.mobileDrawingCatalog.searchPlaceholder')}
        value={query}
        onChange={(event) => setQuery(event.target.value)}
      />
      {found ? (
        <Section title={t('shellUi.mobileDrawingCatalog.searchResult', { count: found.length })}>
          {found.length > 0 ? (
            <DrawingToolGrid tools={found} onSelect={onSelect} />
          ) : (
            <EmptyState
              icon={<Icon icon={Search} />}
              title={t('shellUi.mobileDrawingCatalog.notFoundTitle')}
              description={t('shellUi.mobileDrawingCatalog.notFoundDesc')}
            />
          )}
        </Section>
      ) : (
        <>
          {favorites.length > 0 && (
            <Section title={t('shellUi.mobileDrawingCatalog.favorites')}>
              <DrawingToolGrid tools={favorites} onSelect={onSelect} />
            </Section>
          )}
          {recent.length > 0 && (
            <Section title={t('shellUi.mobileDrawingCatalog.recent')}>
              <DrawingToolGrid tools={recent} onSelect={onSelect} />
            </Section>
          )}
          <Section title={t('shellUi.mobileDrawingCatalog.basicTools', { count: basic.length })}>
            <DrawingToolGrid tools={basic} onSelect={onSelect} />
          </Section>
          <Section title={t('shellUi.mobileDrawingCatalog.professionalTools')}>
            <DrawingToolGrid tools={tools.filter((tool) => !isBasic(tool))} onSelect={onSelect} />
          </Section>
        </>
      )}
    </div>
  )
}

/**
 * The title serves both as the visible heading and as the accessible name of the region.
 */
function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section aria-label={title}>
      <h3>{title}</h3>
      {children}
    </section>
  )
}
