/*
 * Supplies a picker with its category table and with the service's capabilities. The table comes
 * straight from a local function, while the capabilities start from the API's snapshot and are
 * then replaced by a refresh loop that lives as long as the effect. The loop asks at once, then
 * about once a minute, and also on focus or a visibility change when the last attempt is old
 * enough. Each outcome that arrives before the release goes into React state through the show
 * callback and into the reports through recordPickerStep.
 */
import { useEffect, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useStableValue } from '#app/kit/useStableValue.ts'
import { marketDataApi } from '#market-data/facade/marketDataApi.ts'
import type { PickerCapabilities } from '#market-data/instruments/categories/fetchPickerCategories.ts'
import { defaultPickerCategories } from '#market-data/instruments/categories/pickerCategories.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { errorNameOf, recordPickerStep } from '#services/reporting/pickerMarketObservability.ts'

const REFRESH_INTERVAL_MS = 60_000
/** Spreads the refreshes of many open pickers. */
const JITTER_SPAN_MS = 20_000

const DEFAULT_CAPABILITIES: PickerCapabilities = {
  infowayEnabled: false,
  infowayDepthEnabled: false,
  depthByMarket: {},
}

interface Refreshed {
  capabilities?: PickerCapabilities
  error: string | null
}

/**
 * The categories are the page's own table, so the tabs and the search never wait for the service. The capabilities are
 * the service's: they are kept fresh while the hook is enabled, and the last good ones outlast a failure.
 */
export function usePickerCategories(enabled = true) {
  const categories = useStableValue(defaultPickerCategories(), useI18n().locale)
  const [state, setState] = useState<Refreshed>(() => ({
    capabilities: marketDataApi.getPickerCategoriesSnapshot()?.capabilities,
    error: null,
  }))

  // News is merged over the former state. A failure brings no capabilities key, so the spread
  // leaves the last good ones in place, while a success sets the error back to null.
  useEffect(
    () => (enabled ? keepFresh((news) => setState((before) => ({ ...before, ...news }))) : undefined),
    [enabled],
  )
  return { categories, capabilities: (enabled && state.capabilities) || DEFAULT_CAPABILITIES, error: state.error }
}

function keepFresh(show: (news: Refreshed) => void): Release {
  const timer = new Timer()
  let isActive = true
  // Time at which the last attempt started, whether or not it succeeded, so a failure does not
  // make focus events ask again at once.
  let attemptedAt = 0

  async function refresh(): Promise<void> {
    // A hidden page sends nothing and leaves attemptedAt alone, so a return after a minute or more
    // finds the refresh due.
    if (document.hidden) return
    const startedAt = (attemptedAt = Date.now())
    const step = () =>
      ({ event: 'picker.categories.result', stage: 'categories', durationMs: Date.now() - startedAt }) as const
    recordPickerStep({ event: 'picker.categories.request', result: 'success', stage: 'categories' })
    try {
      const { categories, capabilities } = await marketDataApi.fetchPickerCategories({ forceRefresh: true })
      // An answer that arrives after the release is neither shown nor recorded as a result.
      if (!isActive) return
      show({ capabilities, error: null })
      recordPickerStep({ ...step(), result: 'success', rowCount: categories.length })
    } catch (failure) {
      if (!isActive) return
      show({ error: messageOf(failure) })
      const refusal = failure instanceof HttpError ? failure : undefined
      recordPickerStep({
        ...step(),
        result: 'technical_failure',
        failureClass: 'categories_request_failed',
        errorCode: refusal?.code || errorNameOf(failure),
        httpStatus: refusal?.status,
      })
    }
  }

  function refreshAndArm(): void {
    void refresh()
    // The random part lies between -10 and +10 seconds, so the next round comes after 50 to 70
    // seconds. It is armed without waiting for the answer, so a slow or failed request does not
    // stop the loop.
    timer.start(REFRESH_INTERVAL_MS + Math.round((Math.random() - 0.5) * JITTER_SPAN_MS), refreshAndArm)
  }

  function refreshIfDue(): void {
    // Focus and visibilitychange often come together. The first sets attemptedAt before its
    // request is awaited, so the second is no longer due.
    if (Date.now() - attemptedAt >= REFRESH_INTERVAL_MS) void refresh()
  }

  refreshAndArm()
  return releaseAll(listen(window, 'focus', refreshIfDue), listen(document, 'visibilitychange', refreshIfDue), () => {
    isActive = false
    timer.clear()
  })
}
