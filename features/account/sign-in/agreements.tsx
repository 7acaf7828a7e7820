// The sentences of the sign-in form that lead to the legal texts.
import type { ComponentProps } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { SiteLink } from '#app/kit/button/SiteLink.tsx'
import { Checkbox } from '#app/kit/form/choice/Checkbox.tsx'
import { LEGAL_PATHS } from '#packages/core/wire/operationsRoutes.ts'

/**
 * The keys must equal the placeholders in the translated sentences, braces included.
 */
const AGREEMENT_LINKS = new Map([
  ['{terms}', { path: LEGAL_PATHS.terms, label: 'configUi.auth.loginAgreementTerms' }],
  ['{privacy}', { path: LEGAL_PATHS.privacy, label: 'configUi.auth.loginAgreementPrivacy' }],
  ['{risk}', { path: LEGAL_PATHS.disclaimer, label: 'configUi.auth.riskDisclaimerLink' }],
])

/**
 * The caller's props are spread last, so they can override any default set here, the name and the
 * label included.
 */
export function TermsConsent(props: ComponentProps<typeof Checkbox>) {
  const { t } = useI18n()
  return (
    <Checkbox
      className="auth-form__terms"
      name="terms"
      aria-label={t('configUi.auth.termsCheckboxAria')}
      label={withLinks(t('configUi.auth.termsSentence'))}
      {...props}
    />
  )
}

export function LoginAgreement() {
  const { t } = useI18n()
  return <p className="auth-form__agreement">{withLinks(t('configUi.auth.loginAgreement'))}</p>
}

/**
 * The capturing group makes `split` keep the placeholders: "See {terms} now" becomes "See ",
 * "{terms}" and " now". The middle piece turns into a link, and a placeholder missing from the map
 * stays as plain text. The piece is also the React key, so a sentence should name each link once.
 */
function withLinks(sentence: string) {
  return sentence.split(/(\{\w+\})/).map((piece) => {
    const link = AGREEMENT_LINKS.get(piece)
    return link ? <LegalLink key={piece} {...link} /> : piece
  })
}

function LegalLink({ path, label }: { path: string; label: string }) {
  const { t } = useI18n()
  return (
    <SiteLink className="auth-form__link" path={path}>
      {t(label)}
    </SiteLink>
  )
}
