// The studio's button that loads one of the user's favourite community scripts into the editor.
import { Star } from 'lucide-react'
import { t } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { nameWithShownText } from '#app/kit/button/nameWithShownText.ts'
import { useAction, useAnswer } from '#app/kit/loading/useAnswer.ts'
import { MenuItem } from '#app/kit/menu/MenuItem.tsx'
import { useDropdown } from '#app/kit/menu/useDropdown.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { requestLogin } from '#features/account/requestLogin.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { CommunityScript } from '#packages/core/wire/community.ts'
import { watchAccount } from '#scripts/community/communityAccount.ts'
import { installCommunityScript } from '#scripts/community/communityInstallService.ts'
import { fetchScriptDetail } from '#scripts/community/communityRequest.ts'
import { useCommunityStore } from '#scripts/community/CommunityStore.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { loadStrategy, numberStudioClick } from '#scripts/studio/studioCommands.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { ActionBarMenu } from './ActionBarMenu.tsx'
import './FavoriteStrategiesMenu.css'

const log = createLogger('FavoriteStrategies')

/**
 * Defined once outside the component, so that useAnswer is handed the same function on every
 * render of the list.
 */
const loadMyFavorites = () => useCommunityStore.getState().loadAllMyFavorites()

/**
 * The button and its menu share one loading action, which lives here and not in Favorites:
 * choosing a script closes the menu and unmounts the list, while the load goes on and the button
 * must still show it.
 */
export function FavoriteStrategiesMenu() {
  const { t } = useI18n()
  const { button, dropdown } = useDropdown()
  // Decides what the menu holds: the list for a signed-in user, otherwise a single row that leads
  // to the login.
  const isSignedIn = useAuthStore((state) => state.user !== null)
  const loading = useAction()
  const name = t('scriptStudio.runConfig.shared.favoriteStrategies')

  // Closes the menu before the load starts. From then on the button is disabled until the action
  // ends, so a second favourite can't be chosen from here in the meantime.
  function choose(favorite: CommunityScript): void {
    dropdown.onClose()
    loading.run(() => loadFavorite(favorite))
  }

  function signIn(): void {
    dropdown.onClose()
    requestLogin('account', { afterwards: () => useScriptStore.getState().setEditorVisible(true) })
  }

  // The visible text changes to the loading text during a load, while the tooltip keeps the full
  // name. The aria-label is built from both, so it follows the text that is shown.
  const label = t(loading.isRunning ? 'scriptStudio.common.loadingDots' : 'scriptStudio.backtestExport.favorite')
  return (
    <>
      <Tooltip content={name} disabled={dropdown.isOpen}>
        <Button
          {...button}
          variant="ghost"
          size="sm"
          icon={<Icon icon={Star} size="sm" />}
          aria-label={nameWithShownText(name, label)}
          aria-haspopup="menu"
          disabled={loading.isRunning}
          onClick={loading.isRunning ? undefined : button.onClick}
        >
          {label}
        </Button>
      </Tooltip>
      {dropdown.isOpen && (
        <ActionBarMenu {...dropdown} ariaLabel={t('scriptStudio.backtestExport.favoritesMenuAria')}>
          {isSignedIn ? (
            <Favorites onChoose={choose} />
          ) : (
            <MenuItem label={t('scriptStudio.backtestExport.favoritesSignIn')} onClick={signIn} />
          )}
        </ActionBarMenu>
      )}
    </>
  )
}

/**
 * Mounted only while the menu is open and a user is signed in. The rows come from the community
 * store, while useAnswer merely tells how the latest request for them went.
 */
function Favorites({ onChoose }: { onChoose: (favorite: CommunityScript) => void }) {
  const { t } = useI18n()
  const favorites = useCommunityStore((state) => state.myFavorites)
  const { value: outcome, isLoading, reload } = useAnswer(loadMyFavorites)

  // A null answer from toggleFavorite counts as failure and leaves the list as it is. Any other
  // answer asks for the list again.
  async function unfavorite(id: string): Promise<void> {
    if ((await useCommunityStore.getState().toggleFavorite(id, false)) === null)
      notify.error(t('scriptStudio.backtestExport.unfavoriteFailed'))
    else reload()
  }

  // Stands before the check for an empty list, since a failed request with nothing in the store
  // would otherwise read as "no favourites". The row itself is the retry.
  if (!isLoading && outcome !== 'loaded')
    return <MenuItem label={t('scriptStudio.backtestExport.favoritesFailed')} onClick={reload} />
  // The loading text appears only when the store has no favourites yet. With three of them in the
  // store, a reload keeps the three rows on screen.
  if (favorites.length === 0) {
    const key = isLoading ? 'scriptStudio.common.loadingDots' : 'scriptStudio.backtestExport.noFavorites'
    return <MenuItem aria-disabled label={t(key)} />
  }
  // A row holds two menu items side by side, one that loads the script and one that removes the
  // star. The wrapper has the role "none", so that it does not stand between the menu and its
  // items for a screen reader.
  return favorites.map((favorite) => {
    const { id, title, kind } = favorite
    const kindKey = kind === 'strategy' ? 'scriptStudio.common.strategy' : 'scriptStudio.common.indicator'
    return (
      <div key={id} role="none" className="studio-favorite">
        <MenuItem label={title} trailing={<Badge>{t(kindKey)}</Badge>} onClick={() => onChoose(favorite)} />
        <Tooltip content={t('scriptStudio.common.cancelFavorite')}>
          <IconButton
            role="menuitem"
            size="sm"
            icon={<Icon icon={Star} size="sm" fill="currentColor" />}
            aria-label={t('scriptStudio.common.unfavoriteTitle', { title })}
            onClick={() => void unfavorite(id)}
          />
        </Tooltip>
      </div>
    )
  })
}

/**
 * Fetches the script's details, then hands the import to the install service as a callback. Both
 * the account and the click number are taken before the first await, because they must describe
 * the moment of the click and not that of the answer.
 */
async function loadFavorite({ id, title }: CommunityScript): Promise<void> {
  const isSameAccount = watchAccount()
  // The number travels with the load, so that a script clicked later wins even if this one's
  // answer arrives after it.
  const clickNo = numberStudioClick()
  try {
    const detail = await fetchScriptDetail(id)
    // The answer belongs to the account that asked. If that has changed, the load ends without a
    // message.
    if (!isSameAccount()) return
    // Missing and empty code are treated alike. Which message follows depends on sourceVisible: a
    // visible source without code is an error, a hidden one is merely information.
    const code = detail.script?.code
    if (code) {
      // Not called here: installCommunityScript receives it. An empty title in the details falls
      // back to the title that the list showed.
      const completeLocalImport = () => loadStrategy({ code, title: detail.title || title }, clickNo)
      await installCommunityScript({ scriptId: id, completeLocalImport })
    } else if (detail.sourceVisible) notify.error(t('scriptStudio.backtestExport.loadFailedEmpty'))
    else notify.info(t('scriptStudio.backtestExport.sourceNotPublic'))
  } catch (error) {
    // Catches a failed fetch as well as a failed install, so the loading action sees this function
    // end normally in both cases.
    log.warn('A favourite could not be loaded.', error)
    notify.error(t('scriptStudio.backtestExport.loadFailed'))
  }
}
