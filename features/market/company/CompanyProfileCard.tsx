/*
 * Loads one row of basic data for a listed company and turns it into a short list of labelled
 * facts. The qualified code steers the whole card: it is empty for a stock without a profile,
 * which stops the request and selects the message. Columns without a usable value drop out one by
 * one, and if none is left the card says that it is empty.
 */
import { useCallback } from 'react'
import { t } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useAnswer } from '#app/kit/loading/useAnswer.ts'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { LoginToViewState } from '#features/account/LoginToViewState.tsx'
import { useMarketInstrument } from '#features/market/MarketInstrument.ts'
import { FactList, formatDigitsDate, FundamentalEmpty, FundamentalLoading } from '#features/market/panelParts.tsx'
import { supportsCompanyProfile } from '#market-data/reference/companies/coverage.ts'
import { fetchCompanyBasics } from '#market-data/reference/companies/companyBasics.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { trimmedText, upperText } from '#packages/core/records/trimmedText.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'

/** The dataset names places and boards in Chinese. Others than these stay as they are. */
const PLACES: Record<string, string> = {
  上海: 'shanghai',
  深圳: 'shenzhen',
  北京: 'beijing',
  主板: 'main',
  创业板: 'chinext',
  科创板: 'star',
  北交所: 'bse',
}

/**
 * An unlisted name is returned unchanged, and so is an empty one, which the list of facts then
 * drops.
 */
const placeText = (name: string) => (PLACES[name] ? t(`marketIntel.companyProfile.places.${PLACES[name]}`) : name)

/** Who the company is, in a few lines. */
export function CompanyProfileCard() {
  useI18n()
  const stock = useMarketInstrument()
  const isSignedIn = useAuthStore((auth) => auth.isLoggedIn)
  const tsCode = supportsCompanyProfile(stock) ? toQualifiedCode(stock).toUpperCase() : ''
  // Resolves to null without a request when there is no code or no login. Both cases are answered
  // below before the row is looked at.
  const load = useCallback(async () => (tsCode && isSignedIn ? fetchCompanyBasics(tsCode) : null), [tsCode, isSignedIn])
  const { value: row, isLoading, error, reload } = useAnswer(load)
  if (!tsCode) return <FundamentalEmpty title={t('marketIntel.companyProfile.notApplicable')} />
  if (!isSignedIn) return <LoginToViewState />
  if (isLoading) return <FundamentalLoading label={t('marketIntel.companyProfile.loading')} />
  if (error !== undefined) {
    return <ErrorState message={t('marketIntel.companyProfile.loadFailed')} onRetry={reload} />
  }
  // The row can be null even after a successful load, hence the optional access.
  const textOf = (column: string) => trimmedText(row?.[column])
  const listed = textOf('list_date')
  const connect = upperText(row?.['is_hs'])
  // Each value is either text or something falsy, and flatMap keeps only the texts. A connect
  // column of H looks up the text connectH, whereas an unknown letter gives false, so its line is
  // left out instead of showing a missing translation.
  const facts = [
    { key: 'fullname', value: textOf('fullname') },
    { key: 'area', value: placeText(textOf('area')) },
    { key: 'board', value: placeText(textOf('market')) },
    { key: 'listDate', value: listed && formatDigitsDate(listed) },
    { key: 'connect', value: ['H', 'S', 'N'].includes(connect) && t(`marketIntel.companyProfile.connect${connect}`) },
  ].flatMap(({ key, value }) => (value ? [{ label: t(`marketIntel.companyProfile.${key}`), value }] : []))
  if (facts.length === 0) return <FundamentalEmpty title={t('marketIntel.companyProfile.empty')} />
  return <FactList isWide facts={facts} />
}
