import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useKeptChoice } from '#features/market/useKeptChoice.ts'
import { useNewestEdition, useLateEdition } from '#features/market/useNewestEdition.ts'
import { useKeptAnswer } from '#features/rankings/useKeptAnswer.ts'
import {
  fetchDragonBoard,
  fetchDragonEntryDetail,
  fetchDragonSubjectHistory,
  type DragonReply,
  type DragonSummary,
} from '#market-data/reference/dragon-tiger/dragonClient.ts'
import { dateKeyOfDay, dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { BEIJING_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { instantOnDay, zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import type { Quality } from '#packages/core/wire/bars.ts'
import type { DragonBoardEntry, DragonEntitySubject, DragonItem } from '#packages/core/wire/dragonTiger.ts'
import { countFeatureUse } from '#services/reporting/featureUsage.ts'
import { subscribeDragonTradeDate } from './dragonTradeDate.ts'

export const DRAGON_VIEWS = ['daily', 'hm-radar', 'seat'] as const
export type DragonView = (typeof DRAGON_VIEWS)[number]

/** The list of a day comes out at this minute of Beijing time. */
const PUBLISHED_AT_MINUTE = 18 * 60
const EDITIONS = [PUBLISHED_AT_MINUTE]
const LIMITS = { daily: 100, hotMoney: 50, branch: 50 }
const TRADER_DAYS = 30
const DEFAULT_SEAT_DAYS = 60
/** Two clicks in a row ask once. */
const REFRESH_SPACING_MS = 1200

const NO_ITEMS: readonly never[] = []
const NO_SUMMARY: DragonSummary = {}

/** A day that was chosen while the list of `newestMs` was the newest. It lasts until the next one is out. */
interface ChosenDay {
  /** None for the newest list. */
  date: string | undefined
  newestMs: number
}

export interface DragonListState<Item> {
  loading: boolean
  error: string | null
  quality: Quality
  effectiveAsOf: string | null
  lastRefreshedAt: number
  items: readonly Item[]
  summary: DragonSummary
}

export type DragonBoardState = ReturnType<typeof useDragonBoard>

/**
 * The state of the dragon-tiger list, and all its requests. Each view loads while it is active, again whenever the user
 * comes back to it, and keeps what it has meanwhile.
 */
export function useDragonBoard({ enabled = true }: { enabled?: boolean } = {}) {
  const { t } = useI18n()
  const [view, setView] = useKeptChoice<DragonView>('dragon view', 'daily')
  const [picked, setPicked] = useKeptChoice<ChosenDay | undefined>('dragon date', undefined)
  // A day that a mark on a chart has asked for ends with the screen.
  const [asked, setAsked] = useState<ChosenDay>()
  const newestMs = useNewestEdition(EDITIONS)
  const chosen = asked ?? picked
  const selectedTradeDate = chosen?.newestMs === newestMs ? chosen.date : undefined
  const toChosenDay = (date: string | undefined): ChosenDay => {
    const isNewest = date === dateKeyOfDay(zonedDay(newestMs, BEIJING_TIME_ZONE))
    return { date: isNewest ? undefined : date, newestMs }
  }
  const [seatDays, setSeatDays] = useKeptChoice('dragon seat days', DEFAULT_SEAT_DAYS)
  const [search, setSearch] = useKeptChoice('dragon search', '')
  const [entity, setEntity] = useKeptChoice<DragonEntitySubject | null>('dragon branch', null)
  const [trader, setTrader] = useKeptChoice<DragonEntitySubject | null>('dragon trader', null)
  const [reloads, setReloads] = useState(0)
  const reading = `${newestMs} ${reloads}`
  const lastRefreshAt = useRef(-Infinity)
  const listText = t('panelExtras.dragonBoard.loadFailed')

  const daily = useDragonList<DragonBoardEntry>(
    useLoad(
      enabled && view === 'daily',
      () => fetchDragonBoard('daily', { asOf: selectedTradeDate, limit: LIMITS.daily }),
      [selectedTradeDate, reading],
    ),
    listText,
  )
  const hotMoney = useDragonList<DragonItem>(
    useLoad(
      enabled && view === 'hm-radar',
      () => fetchDragonBoard('hot-money', { asOf: selectedTradeDate, limit: LIMITS.hotMoney }),
      [selectedTradeDate, reading],
    ),
    listText,
  )
  const ranking = useDragonList<DragonItem>(
    useLoad(
      enabled && view === 'seat',
      () => fetchDragonBoard('branch', { range: seatDays, limit: LIMITS.branch, search }),
      [seatDays, search, reading],
    ),
    listText,
  )
  const branch = useDragonList<DragonItem>(
    useLoad(
      enabled && entity !== null,
      () => fetchDragonSubjectHistory('branch', entity!.entityId, { range: seatDays }),
      [entity?.entityId, seatDays, reading],
    ),
    listText,
    entity?.entityId,
  )
  const traderDeals = useDragonList<DragonItem>(
    useLoad(
      enabled && trader !== null,
      () => fetchDragonSubjectHistory('hot_money', trader!.entityId, { range: TRADER_DAYS }),
      [trader?.entityId, reading],
    ),
    t('panelExtras.dragonBoard.hmDetailLoadFailed'),
    trader?.entityId,
  )

  // The open listing belongs to one reading of the list, and closes with the next.
  const listing = `${selectedTradeDate ?? ''} ${daily.lastRefreshedAt}`
  const [expanded, setExpanded] = useState<{ listing: string; entryId: string } | null>(null)
  const expandedEntryId = expanded?.listing === listing && !daily.loading ? expanded.entryId : null
  const detail = useKeptAnswer(
    useLoad(enabled && expandedEntryId !== null, () => fetchDragonEntryDetail(expandedEntryId!), [
      expandedEntryId ?? '',
    ]),
    expandedEntryId ?? '',
  )
  const detailError = detail.error === null ? null : detail.error || t('panelExtras.dragonBoard.seatDetailLoadFailed')

  const showDay = useEffectEvent((date: string) => {
    setView('daily')
    setAsked(toChosenDay(date))
  })
  useEffect(() => subscribeDragonTradeDate((date) => showDay(date)), [])

  const shownDate = { daily, 'hm-radar': hotMoney, seat: ranking }[view].effectiveAsOf
  useLateEdition(
    newestMs,
    enabled && shownDate && (view === 'seat' || !selectedTradeDate)
      ? instantOnDay(dayOfDateKey(shownDate), PUBLISHED_AT_MINUTE, BEIJING_TIME_ZONE)
      : undefined,
    () =>
      void isLaterListOut(shownDate!).then((isOut) => {
        if (isOut) setReloads((count) => count + 1)
      }),
  )

  const isRefreshing = {
    daily: daily.loading || detail.isLoading,
    'hm-radar': hotMoney.loading || traderDeals.loading,
    seat: ranking.loading || branch.loading,
  }[view]

  function show(next: DragonView): void {
    if (next !== view) countFeatureUse('rank_board')
    setView(next)
  }

  return {
    view,
    setView: show,
    selectedTradeDate,
    setSelectedTradeDate: (date: string | undefined) => {
      setPicked(toChosenDay(date))
      setAsked(undefined)
    },
    effectiveTradeDate: daily.effectiveAsOf ?? hotMoney.effectiveAsOf ?? ranking.effectiveAsOf,
    daily: {
      ...daily,
      entries: daily.items,
      error: daily.error ?? detailError,
      expandedEntryId,
      expandedDetail: detail.value ?? null,
      detailLoading: detail.isLoading,
    },
    hmRadar: { ...hotMoney, traders: hotMoney.items, selected: trader, deals: traderDeals },
    seat: { ...ranking, days: seatDays, search, entity, branch },
    isRefreshing,

    openBranch: (subject: DragonEntitySubject) => {
      countFeatureUse('rank_board')
      setEntity(subject)
      setView('seat')
    },
    openHotMoney: (subject: DragonEntitySubject) => {
      countFeatureUse('rank_board')
      setTrader(subject)
      setView('hm-radar')
    },
    /** Nobody knows which institution a seat stands for. */
    openInstitution: () => countFeatureUse('rank_board'),
    toggleEntryDetail: ({ entryId }: Pick<DragonBoardEntry, 'entryId'>) => {
      setExpanded(entryId === expandedEntryId ? null : { listing, entryId })
    },
    selectHmTrader({ subject: { subjectId, displayName } }: DragonItem): void {
      countFeatureUse('rank_board')
      setTrader({ entityType: 'hot_money', entityId: subjectId, displayName, rawName: displayName })
    },
    clearHmTrader: () => setTrader(null),
    setSeatDays,
    /** It also leaves the open branch. */
    setSeatSearch: (text: string) => {
      setSearch(text.trim())
      setEntity(null)
    },
    refresh: () => {
      const nowMs = Date.now()
      if (isRefreshing || nowMs - lastRefreshAt.current < REFRESH_SPACING_MS) return
      lastRefreshAt.current = nowMs
      setReloads((count) => count + 1)
    },
  }
}

/**
 * Asked while the newest list is late. The board itself is not read for this, since each reading closes the open listing.
 * When nobody can say, it is asked again anyway.
 */
async function isLaterListOut(date: string): Promise<boolean> {
  const newest = await fetchDragonBoard('daily', { limit: 1 }).catch(() => undefined)
  return (newest?.meta.effectiveAsOf ?? '') > date
}

/** A function that is another one whenever there is something new to ask. The key names all that it reads. */
function useLoad<Value>(
  isActive: boolean,
  load: () => Promise<Value>,
  inputs: readonly (string | number | undefined)[],
) {
  const key = inputs.join('|')
  // oxlint-disable-next-line react-hooks/exhaustive-deps -- the key stands for the inputs of the load
  return useMemo(() => (isActive ? load : undefined), [isActive, key])
}

/** `failureText` stands for a failure that says nothing itself. */
function useDragonList<Item>(
  load: (() => Promise<DragonReply<Item>>) | undefined,
  failureText: string,
  subject?: string,
): DragonListState<Item> {
  const { value, error, isLoading, loadedAt } = useKeptAnswer(load, subject)
  return {
    loading: isLoading,
    error: error === null ? null : error || failureText,
    quality: value?.meta.quality ?? 'unspecified',
    effectiveAsOf: value?.meta.effectiveAsOf ?? null,
    lastRefreshedAt: loadedAt,
    items: value?.data.items ?? NO_ITEMS,
    summary: value?.data.summary ?? NO_SUMMARY,
  }
}
