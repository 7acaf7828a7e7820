/*
 * Lists the account, the settings and the lessons as rows of one shape, drawn by `MeRow`. The user
 * card is such a row too, with a richer label and its own class. Most rows open a settings
 * section, the lessons go out as an event, and the card asks for the login. The theme and the
 * language are read from their hooks, so their rows show the new choice after a change. Outside
 * the native shell a further row offers to install the page.
 */
import { ChevronRight } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { classNames } from '#app/kit/classNames.ts'
import { firstGrapheme } from '#app/kit/interaction/firstGrapheme.ts'
import { useThemeStore } from '#app/kit/theme/useThemeStore.ts'
import { agentOfPage, pwaInstallVariant, useBrowserEnv } from '#app/platform/device/browserEnv.ts'
import { promptPwaInstall, usePwaInstallPrompt } from '#app/platform/pwaInstall.ts'
import { PwaInstallGuide } from '#features/install/PwaInstallGuide.tsx'
import { PwaSharePointer } from '#features/install/PwaSharePointer.tsx'
import { ownEmailOf } from '#packages/core/wire/identities.ts'
import { isNativeShell } from '#services/config/shell.ts'
import { requestLogin } from '#features/account/requestLogin.ts'
import { openSettings } from '#features/settings/openSettings.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { maskPhone } from '#workbench/title-bar/UserAvatar.tsx'
import './MeTab.css'

interface MeRowProps {
  row: {
    /**
     * Kept inside `row` because React does not pass a `key` prop on to the component. `MeRow`
     * writes it to `data-row`.
     */
    key: string
    label: ReactNode
    /** The current choice. */
    trailing?: string
    onClick: () => void
  }
  className?: string
}

/** The account and the settings. The account comes first, and the lit tab names the page. */
export function MeTab() {
  const { t, locale } = useI18n()
  const theme = useThemeStore((state) => state.currentTheme)
  const rows = [
    {
      key: 'theme',
      label: t('mobileMe.appearanceTheme'),
      trailing: t(`theme.names.${theme}`),
      onClick: () => openSettings('appearance'),
    },
    {
      key: 'language',
      label: t('mobileMe.language'),
      trailing: t(`settings.language.options.${locale}.name`),
      onClick: () => openSettings('language'),
    },
    { key: 'chart-settings', label: t('mobileMe.chartSettings'), onClick: () => openSettings('chart') },
    { key: 'education', label: t('mobileMe.education'), onClick: () => eventBus.emit('open-education') },
  ]
  return (
    <div className="me-tab">
      <UserCard />
      {rows.map((row) => (
        <MeRow key={row.key} row={row} />
      ))}
      {!isNativeShell() && <AddToHome />}
    </div>
  )
}

/** An installed page has no such row. */
function AddToHome() {
  const { t } = useI18n()
  const env = useBrowserEnv()
  const prompt = usePwaInstallPrompt()
  // One value for both helps, so the guide and the pointer can't show together.
  const [shown, setShown] = useState<'guide' | 'pointer' | null>(null)
  // Has to follow the hooks above, since `isStandalone` could change between two renders.
  if (env.isStandalone) return null
  const variant = pwaInstallVariant({ ...env, ...agentOfPage() })
  const close = () => setShown(null)
  const add = () => {
    // A prompt held by the browser goes first. Without one the user gets instructions: the pointer
    // for 'ios-safari', the guide for any other variant.
    if (prompt) void promptPwaInstall()
    else setShown(variant === 'ios-safari' ? 'pointer' : 'guide')
  }
  return (
    <>
      <MeRow row={{ key: 'add-to-home', label: t('mobileMe.addToHome'), onClick: add }} />
      <PwaInstallGuide open={shown === 'guide'} variant={variant} onClose={close} />
      {shown === 'pointer' && <PwaSharePointer onClose={close} />}
    </>
  )
}

function UserCard() {
  const { t } = useI18n()
  // A user object that is still in the store counts as absent unless `isLoggedIn` is set, so the
  // card then shows the guest texts.
  const user = useAuthStore((state) => (state.isLoggedIn ? state.user : null))
  // The first non-empty value wins, and `||` passes over empty strings as well: a nickname '' with
  // the username 'kim' gives 'kim'. The phone number comes last, and masked.
  const name = user && (user.nickname || user.username || ownEmailOf(user) || maskPhone(user.phone))
  // Here the phone goes before the email, unlike in the name. A user with neither gets no second
  // line, and a guest gets the invitation to log in.
  const contact = user ? (user.phone ? maskPhone(user.phone) : ownEmailOf(user)) : t('mobileMe.tapToLogin')
  return (
    <MeRow
      className="me-card"
      row={{
        key: user ? 'account' : 'sign-in',
        label: (
          <>
            <span className="me-card__avatar" aria-hidden>
              {name ? firstGrapheme(name).toUpperCase() : t('shellUi.mobileMeTab.guestInitial')}
            </span>
            <span className="me-card__text">
              <strong>{name || t('mobileMe.notLoggedIn')}</strong>
              {contact && <span>{contact}</span>}
            </span>
          </>
        ),
        // Guests and signed-in users take the same path. The wrapper keeps the click event from
        // arriving as an argument.
        onClick: () => requestLogin(),
      }}
    />
  )
}

export function MeRow({ row: { key, label, trailing, onClick }, className }: MeRowProps) {
  return (
    <Button
      variant="ghost"
      fullWidth
      className={classNames('me-row', className)}
      data-row={key}
      iconRight={<Icon icon={ChevronRight} aria-hidden />}
      onClick={onClick}
    >
      <span className="me-row__label">{label}</span>
      {trailing && <span className="me-row__trailing">{trailing}</span>}
    </Button>
  )
}
