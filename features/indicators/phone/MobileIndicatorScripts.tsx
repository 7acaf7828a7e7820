/*
 * Lists indicator scripts in a sheet with three tabs: the user's library, the community's scripts,
 * and the favorites from both. Library rows come from the strategy catalogue and are filtered
 * here, while shared rows come from the market hooks, which are given the search text. A library
 * row has a switch and a menu of actions; a shared row is itself the button that toggles the
 * script, with a star beside it. The rows keep no copy of a script's state, but show what the
 * catalogue and the market report.
 */
import { Lock, Plus, Search, Star } from 'lucide-react'
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import type { Translate } from '#app/i18n/i18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Switch } from '#app/kit/form/choice/Switch.tsx'
import { SearchField } from '#app/kit/form/field/SearchField.tsx'
import { useAction } from '#app/kit/loading/useAnswer.ts'
import { BottomSheet } from '#app/kit/sheet/BottomSheet.tsx'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { Spinner } from '#app/kit/status/Spinner.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { TabList } from '#app/kit/tabs/TabList.tsx'
import { Tab, Tabs } from '#app/kit/tabs/Tabs.tsx'
import {
  isClosedToUser,
  toggleCommunityScript,
  useInstallingScripts,
} from '#features/indicators/picker/scripts/communityScripts.ts'
import { toggleScript, toggleScriptStar } from '#features/indicators/picker/scripts/pickerScripts.ts'
import { openScriptEditor } from '#features/indicators/picker/scripts/ScriptEditorHost.tsx'
import { removeScript } from '#features/indicators/picker/scripts/ScriptList.tsx'
import { holdsSearchText, toSearchText } from '#packages/core/records/toSearchText.ts'
import type { CommunityScript } from '#packages/core/wire/community.ts'
import { installedCopyOf } from '#scripts/community/communityInstallService.ts'
import { SignInToCommunity } from '#scripts/community/CommunityPage.tsx'
import { useCommunityMarket, useStarredScripts } from '#scripts/community/useCommunityMarket.ts'
import type { StrategyCatalogItem } from '#scripts/library/catalog/catalogItems.ts'
import { useStrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isFavoriteCatalogIndicator } from '#state/workspace/charts/indicatorLists.ts'
import { MobileIndicatorItemMenu, MoreIcon, type ItemAction } from './MobileIndicatorItemMenu.tsx'

/**
 * The keys are the values of the `tab` state, and their order is the order of the tabs. The values
 * are translation keys.
 */
const TABS = {
  library: 'shellUi.mobileIndicator.customTab',
  community: 'configUi.common.community',
  favorites: 'shellUi.mobileIndicator.categoryFavorites',
}
/**
 * Needs the same keys as `TABS`, because it is indexed with the open tab. These texts are for an
 * empty tab without a search; a search that finds nothing has a text of its own.
 */
const EMPTY_KEYS = {
  library: 'shellUi.mobileIndicator.customEmpty',
  community: 'shellUi.mobileIndicator.scriptsEmptyCommunity',
  favorites: 'shellUi.mobileIndicator.scriptsEmptyFavorites',
}

/** The scripts on the chart and in the library, and those that others share. */
export function MobileIndicatorScripts({ onClose }: { onClose: () => void }) {
  const { t } = useI18n()
  const [tab, setTab] = useState<keyof typeof TABS>('library')
  const [search, setSearch] = useState('')
  // The item whose menu is open, as it was when pressed. Whether it is a favorite is worked out
  // afresh at each render.
  const [pressed, setPressed] = useState<StrategyCatalogItem>()
  const isSignedIn = useAuthStore((state) => state.isLoggedIn)
  const favorites = useAppStore((state) => state.favoriteIndicators)
  const catalogue = useStrategyCatalog(({ items }) => items)
  // Hooks have to run in every render, so both markets are asked for each time, and each is told
  // whether its own tab is open.
  const trending = useCommunityMarket('indicator', tab === 'community', search)
  const starred = useStarredScripts('indicator', tab === 'favorites', search)
  // On the library tab this is the trending market too, so what is drawn from it below also checks
  // the tab.
  const market = tab === 'favorites' ? starred : trending

  const text = toSearchText(search)
  const isFavorite = ({ id }: StrategyCatalogItem) => isFavoriteCatalogIndicator(favorites, id)
  // Keeps indicators whose lifecycle is not "available", and on the favorites tab just those that
  // are starred. The search text has to be in the title or in the description; a match in one of
  // them is enough.
  const library = catalogue.filter(
    (item) =>
      item.kind === 'indicator' &&
      item.lifecycle !== 'available' &&
      (tab !== 'favorites' || isFavorite(item)) &&
      [item.title, item.description].some((own) => holdsSearchText(own, text)),
  )
  const items = tab === 'community' ? [] : library
  // On the favorites tab, a shared script with an installed copy is left out, because the copy is
  // a library item and is listed with those when starred. The community tab keeps such scripts,
  // and their rows show whether the copy is active.
  const shared = tab === 'library' ? [] : market.scripts.filter(({ id }) => tab === 'community' || !installedCopyOf(id))
  // While the market loads or after it has failed, an empty list does not yet mean that there is
  // nothing, so the skeleton or the error stands there instead.
  const isEmpty = items.length + shared.length === 0 && !market.loading && !market.error

  // Library rows are drawn before the check for a signed-in user, so favorites from the library
  // show even when the sign-in prompt takes the place of the shared ones. The skeleton appears
  // only while there are no shared rows, so loading again does not replace rows that are already
  // there.
  return (
    <BottomSheet
      open
      upright
      density="compact"
      maxHeight={0.88}
      title={t('shellUi.mobileIndicator.customTitle')}
      onClose={onClose}
    >
      <div className="indicator-items__bar">
        <Button variant="secondary" icon={<Icon icon={Plus} />} onClick={() => openScriptEditor()}>
          {t('configUi.indicator.editor.createTitle')}
        </Button>
        <SearchField
          aria-label={t('shellUi.mobileIndicator.scriptSearchPlaceholder')}
          placeholder={t('shellUi.mobileIndicator.scriptSearchPlaceholder')}
          value={search}
          onChange={(event) => setSearch(event.target.value)}
        />
        <Tabs value={tab} onValueChange={setTab}>
          <TabList aria-label={t('shellUi.mobileIndicator.customTitle')}>
            {Object.entries(TABS).map(([value, labelKey]) => (
              <Tab key={value} value={value} hasPanel={false}>
                {t(labelKey)}
              </Tab>
            ))}
          </TabList>
        </Tabs>
      </div>
      {items.map((item) => (
        <LibraryRow key={item.id} item={item} isFavorite={isFavorite(item)} onMore={() => setPressed(item)} />
      ))}
      {tab !== 'library' && !isSignedIn ? (
        <SignInToCommunity />
      ) : (
        <>
          {shared.map((script) => (
            <SharedRow key={script.id} script={script} onFavorite={market.toggleFavorite} />
          ))}
          {tab !== 'library' && market.loading && shared.length === 0 && <SkeletonRows label={t('common.loading')} />}
          {tab !== 'library' && market.error && <ErrorState message={market.error} onRetry={market.retry} />}
          {isEmpty && (
            <EmptyState
              icon={<Icon icon={Search} size="lg" />}
              title={t(text ? 'shellUi.mobileIndicator.emptyTitle' : EMPTY_KEYS[tab])}
            />
          )}
        </>
      )}
      {pressed && (
        <MobileIndicatorItemMenu
          title={pressed.title}
          actions={scriptItemActions(pressed, isFavorite(pressed), t)}
          onClose={() => setPressed(undefined)}
        />
      )}
    </BottomSheet>
  )
}

interface LibraryRowProps {
  item: StrategyCatalogItem
  isFavorite: boolean
  onMore: () => void
}

/**
 * The switch has no state of its own: it is on for the lifecycle "active" and off for any other.
 * It moves when `toggleScript` has changed the catalogue, not with the press itself.
 */
function LibraryRow({ item, isFavorite, onMore }: LibraryRowProps) {
  const { t } = useI18n()
  const { title, description, lifecycle } = item
  return (
    <div className="indicator-items__row">
      <span className="indicator-items__text">
        <span>
          {title} {isFavorite && <Icon icon={Star} aria-label={t('shellUi.mobileIndicator.categoryFavorites')} />}
        </span>
        {description && <small>{description}</small>}
      </span>
      <Switch
        aria-label={`${t('shellUi.mobileIndicator.scriptEnable')} ${title}`}
        checked={lifecycle === 'active'}
        onChange={() => toggleScript(item)}
      />
      <IconButton
        icon={<MoreIcon />}
        aria-label={t('configUi.indicator.templates.itemMenuAria', { name: title })}
        onClick={onMore}
      />
    </div>
  )
}

interface SharedRowProps {
  script: CommunityScript
  /**
   * The `toggleFavorite` of the market behind the open tab, so the star acts on the list that the
   * row came from.
   */
  onFavorite: (script: CommunityScript) => Promise<boolean>
}

/** A press installs the script and puts it onto the chart. */
function SharedRow({ script, onFavorite }: SharedRowProps) {
  const { t } = useI18n()
  const { id, title, description, isFavorited } = script
  // The selector ignores its argument and looks the copy up itself. Going through the hook ties
  // the row to the catalogue, so it follows an install or a removal. Without a copy the lookup
  // gives `undefined`, which counts as not active.
  const isActive = useStrategyCatalog(() => installedCopyOf(id)?.lifecycle === 'active')
  // Selects a boolean for this one script instead of the whole set of ids.
  const isInstalling = useInstallingScripts((ids) => ids.has(id))
  const isClosed = isClosedToUser(script)
  const { run } = useAction()
  // `aria-disabled` leaves the button focusable, which `disabled` would not. The spinner goes
  // before the lock when a script is both installing and closed to the user.
  return (
    <div className="indicator-items__row">
      <Button
        variant="ghost"
        aria-pressed={isActive}
        aria-disabled={isInstalling || isClosed}
        iconRight={isInstalling ? <Spinner size="sm" /> : isClosed && <Icon icon={Lock} size="sm" />}
        onClick={() => void toggleCommunityScript(id)}
      >
        <span className="indicator-items__text">
          <span>{title}</span>
          {description && <small>{description}</small>}
        </span>
      </Button>
      <IconButton
        className="indicator-star"
        icon={<Icon icon={Star} />}
        aria-pressed={isFavorited}
        aria-label={t(
          isFavorited ? 'shellUi.mobileIndicator.favoriteRemoveAria' : 'shellUi.mobileIndicator.favoriteAddAria',
          { label: title },
        )}
        onClick={() => run(() => onFavorite(script))}
      />
    </div>
  )
}

/**
 * Builds the menu for one library item. A script whose source is "custom" gets three actions:
 * favorite, edit and delete. Another one gets two, favorite and uninstall, as it cannot be edited
 * here. The removing action stays last, and the page's test relies on that.
 */
function scriptItemActions(item: StrategyCatalogItem, isFavorite: boolean, t: Translate): ItemAction[] {
  const { title: label, source } = item
  const isOwn = source === 'custom'
  return [
    {
      key: 'favorite',
      label: t(isFavorite ? 'configUi.common.favoriteRemove' : 'configUi.common.favoriteAdd', { label }),
      onSelect: () => void toggleScriptStar(item),
    },
    ...(isOwn ? [{ key: 'edit', label: t('configUi.common.editScript'), onSelect: () => openScriptEditor(item) }] : []),
    {
      key: 'remove',
      label: t(isOwn ? 'configUi.common.delete' : 'configUi.indicator.uninstall'),
      danger: true,
      // The same call serves "Delete" and "Uninstall"; the source of the item changes just the
      // label here. A question follows before the script goes. `void` drops the promise, since
      // `onSelect` returns nothing.
      onSelect: () => void removeScript(item),
    },
  ]
}
