// A page with nothing but a session and live data. It subscribes once, and shows a journey what has arrived.
import { RealtimeDataManager } from '#market-data/live/realtimeDataManager.ts'
import { getQuote, ingestQuote } from '#market-data/quotes/quotesStore.ts'
import { login, logout } from '#services/auth/actions/accountActions.ts'
import { currentUserId } from '#services/auth/credentials.ts'
import { startSession } from '#services/auth/startSession.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { RealtimePollingHost } from '#services/live/RealtimePollingHost.ts'

const barTimes: Record<string, number> = {}
const signOutReasons: string[] = []

const host = new RealtimePollingHost()
const manager = new RealtimeDataManager(host)

const probe = {
  login,
  logout,
  look: () => ({
    userId: currentUserId(),
    state: manager.state,
    usingShared: host.eventsPolling?.usingShared,
    /** How many streams the account's events client has opened, for all tabs together. */
    eventsStreams: host.eventsPolling?.getDiagnostics().requestCount,
    signOutReasons,
    /** When the last quote and the last bar of each instrument were sent. */
    times: ['BTC/USDT', '600519.SH'].flatMap((symbol) => [getQuote(symbol)?.timestamp ?? 0, barTimes[symbol] ?? 0]),
  }),
}

export type Probe = typeof probe

Object.assign(window, { probe })
startSession()
eventBus.on('auth:force-logout', ({ reason }) => signOutReasons.push(reason))
manager.addQuoteListener(ingestQuote)
manager.addBarListener((_, serverTime, symbol) => (barTimes[symbol] = serverTime))
manager.subscribe({ code: 'BTC/USDT', name: '', market: 'FX', type: 'crypto' }, '1m')
manager.subscribe({ code: '600519', name: '', market: 'SH', type: 'stock' }, '1m')
