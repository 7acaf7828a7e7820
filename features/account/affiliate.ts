// The affiliate programme, and the other ways to reach the vendor.
import { useEffect, useState } from 'react'
import { t } from '#app/i18n/i18n.ts'
import { queuedToast } from '#app/kit/toast/notify.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { byEdition, hasEditionFeature } from '#packages/core/markets/edition.ts'
import type { DistributorCentreInfo } from '#packages/core/wire/distributor.ts'
import { authApi } from '#services/auth/api/authApi.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { OFFICIAL_SITE_ORIGIN } from '#services/config/options.ts'
import { navigateTo } from '#services/links/openLinks.ts'
import { openWithSsoHandoff } from '#services/links/openWithSsoHandoff.ts'

/**
 * The invite dialog puts the percentage and the months into its rules text.
 */
export const AFFILIATE_TERMS = { commissionPercent: 20, durationMonths: 24, effectiveDate: '2026-10-16' }
export const SUPPORT_CONTACT = {
  site: new URL(OFFICIAL_SITE_ORIGIN).host,
  email: byEdition({ cn: 'support@cn.kestrune.example', global: 'support@kestrune.example' }),
}
/**
 * Decides whether the chat group's QR code is asked for. The contact details do not depend on it.
 */
export const SHOW_COMMUNITY_TAB = byEdition({ cn: true, global: false })

const AFFILIATE_PAGE_PATH = byEdition({ cn: '/affiliate/', global: '/affiliates' })

/** "staff" is an account without a record in the programme. */
type AffiliateAccess =
  | { state: 'idle' | 'loading' | 'staff' | 'disabled' | 'error' }
  | { state: 'ready'; inviteCode: string; centre: DistributorCentreInfo }

const log = createLogger('Affiliate')

/**
 * Resolves to whether the page was opened; `visitAffiliatePage` turns false into an error toast.
 */
export function openAffiliatePage({ withSignOn = false } = {}): Promise<boolean> {
  return withSignOn ? openWithSsoHandoff(AFFILIATE_PAGE_PATH) : navigateTo(AFFILIATE_PAGE_PATH)
}

/** For a button: opens the programme's page as whoever is signed in, and says so when that fails. */
export async function visitAffiliatePage(): Promise<void> {
  const isOpened = await openAffiliatePage({ withSignOn: useAuthStore.getState().isLoggedIn })
  if (!isOpened) queuedToast.error(t('shellUi.affiliate.openFailed'))
}

/**
 * Reads the signed-in user's affiliate record and reports where that stands. `reload` raises
 * `attempt`, which changes the run key and so starts the effect again.
 */
export function useAffiliateAccess(enabled = true): AffiliateAccess & { reload: () => void } {
  const userId = useAuthStore((state) => (state.isLoggedIn ? state.user?.id : undefined))
  const [attempt, setAttempt] = useState(0)
  const [answer, setAnswer] = useState<{ run: string; access: AffiliateAccess }>()
  // Names one request, such as `ann:0`, then `ann:1` after a reload. The empty text means that
  // nothing is to be asked.
  const run = enabled && userId !== undefined && hasEditionFeature('distributor-center') ? `${userId}:${attempt}` : ''

  useEffect(() => {
    if (!run) return undefined
    // The cleanup clears this when the key changes or the component goes, so a late answer is
    // dropped.
    let isCurrent = true
    void readAccess().then((access) => isCurrent && setAnswer({ run, access }))
    return () => void (isCurrent = false)
  }, [run])

  // An answer counts only for its own run. After a change of user the state is therefore `loading`
  // from the very first render, and the former user's record is not shown.
  const access: AffiliateAccess = answer?.run === run ? answer.access : { state: run ? 'loading' : 'idle' }
  return { ...access, reload: () => setAttempt(attempt + 1) }
}

/**
 * Turns a failed request into the `error` state, so the effect needs no handler of its own.
 */
function readAccess(): Promise<AffiliateAccess> {
  return authApi.getDistributorCenter().then(accessOf, (error) => {
    log.warn('The affiliate record could not be read.', error)
    return { state: 'error' }
  })
}

/**
 * Any status but `disabled` counts as ready. A missing invite code becomes the empty text, which
 * the screens report as not ready yet.
 */
function accessOf(record: DistributorCentreInfo | null): AffiliateAccess {
  if (!record) return { state: 'staff' }
  return record.status === 'disabled'
    ? { state: 'disabled' }
    : { state: 'ready', inviteCode: record.inviteCode ?? '', centre: record }
}
