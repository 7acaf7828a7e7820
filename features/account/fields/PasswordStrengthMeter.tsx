/*
 * Rates a password as it is typed and shows the result as up to three lit bars and a word.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { validatePassword } from '#packages/core/accounts/validatePassword.ts'
import './fields.css'

/**
 * The keys must cover each strength that validatePassword can return, since the lookup has no
 * fallback.
 */
const STRENGTHS = {
  weak: { litBars: 1, labelKey: 'configUi.account.strengthWeak' },
  medium: { litBars: 2, labelKey: 'configUi.account.strengthMedium' },
  strong: { litBars: 3, labelKey: 'configUi.account.strengthStrong' },
}

/** It is made to stand in the hint of a field. */
export function PasswordStrengthMeter({ password }: { password: string }) {
  const { t } = useI18n()
  // An empty field shows no meter, not a weak one.
  if (!password) return null
  const { strength } = validatePassword(password)
  const { litBars, labelKey } = STRENGTHS[strength]
  return (
    <span className="password-strength" data-strength={strength}>
      {[1, 2, 3].map((bar) => (
        <i key={bar} data-lit={bar <= litBars} />
      ))}
      {t(labelKey)}
    </span>
  )
}
