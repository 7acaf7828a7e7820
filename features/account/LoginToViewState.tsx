import { useI18n } from '#app/i18n/useI18n.ts'
import { requestLogin } from './requestLogin.ts'
import './LoginToViewState.css'

/**
 * Stands in place of figures that the service gives only to members. It is one quiet line, since a screen may show it
 * several times. A sign-in leads back to the screen.
 */
export function LoginToViewState() {
  const { t } = useI18n()
  return (
    <button type="button" className="login-to-view" onClick={() => requestLogin('account', { thenBack: true })}>
      {t('marketIntel.surface.loginToView')}
    </button>
  )
}
