/*
 * Shows a searchable dialog of keyboard shortcuts, grouped by category, with the keys currently in
 * force. The entries join the help table with the user's own bindings from the app store, so a
 * changed binding shows up here at once. Search text and the chosen category are local to the
 * list, and an entry must pass both to be shown. Outside the desktop host, a combination with a
 * known conflict also carries a warning. Nothing here changes a binding.
 */
import {
  ChartCandlestick,
  CodeXml,
  Compass,
  List,
  PanelRight,
  Pencil,
  Rewind,
  Search,
  Telescope,
  TriangleAlert,
} from 'lucide-react'
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon, type Glyph } from '#app/kit/button/Icon.tsx'
import { KeyCap } from '#app/kit/button/KeyCap.tsx'
import { DialogBody, DialogDescription } from '#app/kit/dialog/dialogParts.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { ToggleChips } from '#app/kit/form/choice/Chips.tsx'
import { SearchField } from '#app/kit/form/field/SearchField.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { holdsSearchText, toSearchText } from '#packages/core/records/toSearchText.ts'
import { isDesktopHost } from '#services/config/shell.ts'
import { getEffectiveShortcut } from '#packages/core/shortcuts/customShortcuts.ts'
import { buildShortcutHelpEntries, formatShortcutForDisplay, splitShortcutKeys } from '#state/shortcuts/shortcutHelp.ts'
import { reservedShortcutReason } from '#state/shortcuts/shortcutPolicy.ts'
import { SHORTCUT_CATEGORIES, type ShortcutCategory } from '#packages/core/shortcuts/shortcutTable.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import './KeyboardShortcuts.css'

/**
 * The Record type demands an icon for each category, so adding a category without one fails the
 * type check.
 */
const CATEGORY_ICONS: Record<ShortcutCategory, Glyph> = {
  navigation: Compass,
  chart: ChartCandlestick,
  drawing: Pencil,
  analysis: Telescope,
  replay: Rewind,
  watchlist: List,
  panels: PanelRight,
  editor: CodeXml,
}

interface Entry {
  id: string
  category: ShortcutCategory
  label: string
  description: string
  /** The first key combination, and the alternative if there is one. */
  shortcuts: string[]
}

/** The shortcuts that work in this window, with the user's own keys. */
export function KeyboardShortcuts({ open, onClose }: { open: boolean; onClose: () => void }) {
  const { t } = useI18n()
  return (
    <TitledDialog
      open={open}
      onOpenChange={onClose}
      size="md"
      className="shortcut-help"
      title={t('shortcutHelp.title')}
    >
      <DialogDescription className="sr-only">{t('shortcutHelp.description')}</DialogDescription>
      <ShortcutList />
    </TitledDialog>
  )
}

function ShortcutList() {
  const { t } = useI18n()
  const entries = useEntries()
  const [search, setSearch] = useState('')
  // 'all' stands for no choice. Pressing the active chip again leads back to it, so exactly one
  // chip is pressed at a time.
  const [selected, setSelected] = useState<ShortcutCategory | 'all'>('all')
  // With 'all' selected the first test holds for each entry, otherwise only for those of the same
  // category: for a drawing entry, ['all', 'drawing'] doesn't include 'chart'. The chips are built
  // from the unfiltered entries, so they stay put while the user types; the sections below are
  // built from the passing ones.
  const passing = entries.filter((entry) => ['all', entry.category].includes(selected) && matches(entry, search))
  return (
    <>
      <div className="shortcut-help__filters">
        <SearchField
          data-autofocus
          placeholder={t('settings.shortcuts.searchPlaceholder')}
          aria-label={t('settings.shortcuts.searchAria')}
          value={search}
          onChange={(event) => setSearch(event.target.value)}
        />
        <ToggleChips
          options={[
            { value: 'all', label: t('shortcutHelp.all') },
            ...categoriesOf(entries).map((value) => ({ value, label: <CategoryName category={value} /> })),
          ]}
          pressed={[selected]}
          onToggle={(chosen) => setSelected(chosen === selected ? 'all' : chosen)}
        />
      </div>
      <DialogBody className="shortcut-help__list">
        {categoriesOf(passing).map((category) => (
          <section key={category}>
            <h3>
              <CategoryName category={category} />
            </h3>
            <dl>{passing.map((entry) => entry.category === category && <ShortcutRow key={entry.id} {...entry} />)}</dl>
          </section>
        ))}
        {passing.length === 0 && (
          <EmptyState icon={<Icon icon={Search} size="lg" />} title={t('settings.shortcuts.empty')} />
        )}
      </DialogBody>
    </>
  )
}

function CategoryName({ category }: { category: ShortcutCategory }) {
  const { t } = useI18n()
  return (
    <span className="shortcut-help__category">
      <Icon icon={CATEGORY_ICONS[category]} size="sm" aria-hidden />
      {t(`shortcutCategories.${category}`)}
    </span>
  )
}

/**
 * Only the description is printed. The label still counts in the search, so a row can appear for a
 * word that isn't visible in it. Combinations are keyed by position, since two bindings of one
 * action could hold the same text, and any after the first is introduced with "or".
 */
function ShortcutRow({ description, shortcuts }: Entry) {
  return (
    <div className="shortcut-help__row">
      <dt>{description}</dt>
      {shortcuts.map((shortcut, index) => (
        <KeyCombination key={index} shortcut={shortcut} isAlternative={index > 0} />
      ))}
    </div>
  )
}

function KeyCombination({ shortcut, isAlternative }: { shortcut: string; isAlternative: boolean }) {
  const { t } = useI18n()
  // No keys means the user has unbound the action, and a text says so in place of the key caps.
  // The caps use the key itself as React key, which relies on a combination naming no key twice.
  const keys = splitShortcutKeys(shortcut)
  // The reason is looked up only outside the desktop host. It serves both as the tooltip and
  // inside the label for screen readers, and without a reason no warning icon is drawn.
  const note = isDesktopHost() ? undefined : reservedShortcutReason(shortcut)
  return (
    <dd>
      {isAlternative && <span>{t('shortcutHelp.or')}</span>}
      {keys.length === 0 ? t('settings.shortcuts.unbound') : keys.map((key) => <KeyCap key={key}>{key}</KeyCap>)}
      {note && (
        <Tooltip content={note}>
          <span role="img" className="shortcut-help__conflict" aria-label={t('shortcutHelp.webConflict', { note })}>
            <Icon icon={TriangleAlert} size="sm" />
          </span>
        </Tooltip>
      )}
    </dd>
  )
}

/**
 * Subscribes to the custom shortcuts alone, so other changes in the app store don't render the
 * list again. Each binding is resolved by its own id, not by the entry's, so the main combination
 * and its alternative can be customized separately.
 */
function useEntries(): Entry[] {
  const { t } = useI18n()
  const custom = useAppStore((state) => state.customShortcuts)
  return buildShortcutHelpEntries().map(({ id, category, bindings }) => ({
    id,
    category,
    label: t(`shortcutItems.${id}.label`),
    description: t(`shortcutItems.${id}.description`),
    shortcuts: bindings.map((binding) => getEffectiveShortcut(binding.id, custom)),
  }))
}

/**
 * Shortcuts are compared as displayed, not as stored, so the user can type what the key caps show.
 * One fitting text is enough.
 */
function matches({ label, description, shortcuts }: Entry, search: string): boolean {
  const texts = [label, description, ...shortcuts.map((shortcut) => formatShortcutForDisplay(shortcut))]
  return texts.some((text) => holdsSearchText(text, toSearchText(search)))
}

/**
 * Filtering the fixed table, not collecting from the entries, keeps the categories in table order,
 * free of duplicates and without empty ones.
 */
function categoriesOf(entries: Entry[]): ShortcutCategory[] {
  return SHORTCUT_CATEGORIES.filter((category) => entries.some((entry) => entry.category === category))
}
