/*
 * Puts three views behind one tab bar and connects them to the state from `useDragonBoard`.
 * `DragonBoard` lets only signed-in users through and keys the inner `Board` by user id, so its
 * state is dropped when the user changes. `Board` turns the daily and the hot-money state into
 * view models and mounts only the chosen view. The views call back with names and stock codes,
 * which `Board` resolves to entries or subjects before it calls the board's actions.
 */
import { ListOrdered, RefreshCw } from 'lucide-react'
import { useEffect, useMemo } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { formatClockInZone } from '#app/i18n/time/zoneTexts.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { TabList } from '#app/kit/tabs/TabList.tsx'
import { Tab, TabPanel, Tabs } from '#app/kit/tabs/Tabs.tsx'
import { SignInPrompt } from '#features/account/SignInPrompt.tsx'
import { fetchDragonEntryDetail } from '#market-data/reference/dragon-tiger/dragonClient.ts'
import { BEIJING_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import type { DragonBoardEntry, DragonEntitySubject } from '#packages/core/wire/dragonTiger.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { countFeatureUse } from '#services/reporting/featureUsage.ts'
import { BranchRankView } from './BranchRankView.tsx'
import { buildDailyViewModel } from './dailyEntries.ts'
import { DragonDailyView } from './DragonDailyView.tsx'
import { buildHotMoneyViewModel } from './hotMoney.ts'
import { HotMoneyRadarView } from './HotMoneyRadarView.tsx'
import { DRAGON_VIEWS, useDragonBoard } from './useDragonBoard.ts'
import { useLimitPool } from './useLimitPool.ts'

/** The dragon-tiger list: its days, the traders known by name, and the branches. It starts anew for each user. */
export function DragonBoard({ visible = true }: { visible?: boolean }) {
  const { t } = useI18n()
  // Undefined stands for signed out. A signed-in user without an id still yields a defined value,
  // which is why the check below compares with undefined and does not test for truth.
  const userId = useAuthStore((auth) => (auth.isLoggedIn ? (auth.user?.id ?? '') : undefined))
  // Runs on mount if the board is visible, and again each time it turns visible. The effect stands
  // above the sign-in return because hooks must run in the same order on each render, so showing
  // the sign-in prompt counts as well.
  useEffect(() => {
    if (visible) countFeatureUse('dragon_board')
  }, [visible])
  if (userId !== undefined) return <Board key={userId} visible={visible} />
  return (
    <SignInPrompt
      icon={ListOrdered}
      title={t('panelExtras.dragonBoard.title')}
      description={t('panelExtras.dragonBoard.loginRequired')}
      actionLabel={t('panelExtras.dragonBoard.login')}
    />
  )
}

function Board({ visible }: { visible: boolean }) {
  const { t, locale } = useI18n()
  const board = useDragonBoard({ enabled: visible })
  const { view, daily, hmRadar, seat } = board
  const isDaily = view === 'daily'
  // The pool is wanted only while the daily view is on screen; otherwise the day is null and the
  // flag is false. The list's last refresh time goes along, so the hook can see that the list was
  // refreshed.
  const pool = useLimitPool(isDaily ? daily.effectiveAsOf : null, visible && isDaily, daily.lastRefreshedAt)
  const { entries, expandedEntryId, expandedDetail, loading, error, quality, effectiveAsOf } = daily
  // The fields of `daily` are named one by one, so a change to another field, such as
  // `detailLoading`, does not rebuild the model. A field added to the input must be added to the
  // dependencies too, or the view keeps an old model.
  const dailyView = useMemo(
    () =>
      buildDailyViewModel(
        { entries, expandedEntryId, expandedDetail, loading, error, quality, effectiveAsOf },
        pool,
        t,
      ),
    // oxlint-disable-next-line react-hooks/exhaustive-deps -- the texts change with the language
    [entries, expandedEntryId, expandedDetail, loading, error, quality, effectiveAsOf, pool, locale],
  )
  const subjects = useMemo(() => seatDirectoryOf(entries), [entries])

  // The subject's type decides which action opens: a branch and a hot-money trader are passed on
  // as subjects, and any other known type calls `openInstitution` without one. A name that the
  // day's directory lacks does nothing.
  function openSeat(name: string): void {
    const subject = subjects.get(name)
    if (subject?.entityType === 'branch') board.openBranch(subject)
    else if (subject?.entityType === 'hot_money') board.openHotMoney(subject)
    else if (subject) board.openInstitution()
  }
  // The daily view names a listing by its stock code, while the board's actions need the entry.
  // The first match wins if a code occurs twice, and an unknown code gives undefined, which both
  // callers check.
  const entryOf = (tsCode: string) => entries.find(({ subject }) => subject.symbol === tsCode)
  // Takes the refresh time of the view on screen. Unless it is above 0 there is no time to tell,
  // and the button's title falls back to the plain label.
  const refreshedAt = { daily, 'hm-radar': hmRadar, seat }[view].lastRefreshedAt
  const refreshLabel = t('panelExtras.dragonBoard.refresh')
  return (
    <Tabs className="dragon-board" value={view} onValueChange={board.setView}>
      <div className="rankings-tabs">
        <TabList aria-label={t('panelExtras.dragonBoard.viewTabsAria')}>
          {DRAGON_VIEWS.map((value) => (
            <Tab key={value} value={value}>
              {t(`panelExtras.dragonBoard.views.${value}`)}
            </Tab>
          ))}
        </TabList>
        <IconButton
          size="sm"
          icon={<Icon icon={RefreshCw} size="sm" />}
          aria-label={refreshLabel}
          title={
            refreshedAt > 0
              ? t('panelExtras.dragonBoard.refreshedAt', { time: formatClockInZone(refreshedAt, BEIJING_TIME_ZONE) })
              : refreshLabel
          }
          disabled={board.isRefreshing}
          onClick={board.refresh}
        />
      </div>
      <TabPanel value={view} className="rankings-panel">
        {isDaily && (
          <DragonDailyView
            state={dailyView}
            expandedEntryId={expandedEntryId}
            isDetailLoading={daily.detailLoading}
            selectedDate={board.selectedTradeDate}
            onSelectDate={board.setSelectedTradeDate}
            onOpenSeat={openSeat}
            onToggleEntry={(tsCode) => {
              const entry = entryOf(tsCode)
              if (entry) board.toggleEntryDetail(entry)
            }}
            onLoadSeats={async (tsCode) => {
              // Resolves to undefined for a code without an entry, and sends no request then.
              // Otherwise the detail is asked for by entry id, since the stock code alone does not
              // name an entry to the client.
              const entry = entryOf(tsCode)
              return entry && fetchDragonEntryDetail(entry.entryId)
            }}
            onRefresh={board.refresh}
          />
        )}
        {view === 'hm-radar' && (
          <HotMoneyRadarView
            state={buildHotMoneyViewModel(hmRadar, t)}
            onSelectHm={(name) => {
              // No name clears the choice. A name that is not among the current traders is
              // ignored, so the present choice stays.
              const trader = hmRadar.traders.find(({ subject }) => subject.displayName === name)
              if (name === undefined) board.clearHmTrader()
              else if (trader) board.selectHmTrader(trader)
            }}
            onRefresh={board.refresh}
          />
        )}
        {view === 'seat' && (
          <BranchRankView
            state={seat}
            visible={visible}
            onDaysChange={board.setSeatDays}
            onSearch={board.setSeatSearch}
            onSelectEntity={({ subject: { subjectId, displayName } }) =>
              board.openBranch({ entityType: 'branch', entityId: subjectId, displayName, rawName: displayName })
            }
            onRefresh={board.refresh}
          />
        )}
      </TabPanel>
    </Tabs>
  )
}

/** Who is behind each seat of the day, by the name that the exchange gives it. A later listing knows better. */
function seatDirectoryOf(entries: readonly DragonBoardEntry[]): ReadonlyMap<string, DragonEntitySubject> {
  // A `Map` keeps the last pair for a repeated key. Sell seats are spread after buy seats, so a
  // name on both sides of one listing ends with the subject from the sell side.
  return new Map(
    entries
      .flatMap(({ buySeats, sellSeats }) => [...buySeats, ...sellSeats])
      .map(({ exalter, subject }) => [exalter, subject]),
  )
}
