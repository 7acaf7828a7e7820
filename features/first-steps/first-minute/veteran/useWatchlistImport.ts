/*
 * Holds the state of the veteran screen's import and runs it: the text is parsed, the entries are
 * added through an adapter for the current account, and the result becomes lines to show. A guest
 * is sent to sign in first, with the text kept in the tab's store until the hook is created again.
 */
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { tabStore } from '#app/platform/browserStores.ts'
import { requestLogin } from '#features/account/requestLogin.ts'
import { MAX_IMPORT_STOCKS } from '#features/watchlist/import/importTables.ts'
import { captureAccountScope, isAccountScopeCurrent } from '#services/auth/accountScope.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { useOnboardingStore } from '#state/onboarding/useOnboardingStore.ts'
import {
  createWatchlistImportAdapter,
  importWatchlistEntries,
  parseWatchlistEntries,
  summarizeWatchlistImport,
} from './importWatchlistEntries.ts'

/** The text of a guest who is signing in, since that begins the window anew. */
const TEXT_KEY = 'ks_first_minute_import'

export type WatchlistImport = ReturnType<typeof useWatchlistImport>

/** The import of the veteran screen. It goes on, and keeps its text, while the window shows something else. */
export function useWatchlistImport() {
  const { t } = useI18n()
  const [text, setText] = useState(() => tabStore.get(TEXT_KEY) ?? '')
  const [error, setError] = useState('')
  const [lines, setLines] = useState<string[]>([])
  const [isAnyMissing, setAnyMissing] = useState(false)
  const [isRunning, setRunning] = useState(false)

  async function run(): Promise<void> {
    if (!useAuthStore.getState().isLoggedIn) {
      tabStore.set(TEXT_KEY, text)
      return requestLogin('account', { thenBack: true })
    }
    if (isRunning) return
    const { entries, rest } = parseWatchlistEntries(text)
    if (entries.length === 0) return setError(t('shellUi.firstMinute.veteran.importEmpty'))
    // From here the state holds the text, so the stored copy would only bring back an old list
    // later.
    tabStore.remove(TEXT_KEY)
    setRunning(true)
    setLines([])
    // Captured before the wait, so that the check at the end concerns the account that started the
    // import.
    const scope = captureAccountScope()
    // This never rejects, so the running state is reset below without a `finally`.
    const result = await importWatchlistEntries(entries, createWatchlistImportAdapter())
    const summary = summarizeWatchlistImport(result, t)
    if (rest.length > 0) summary.push(t('panelExtras.batchImport.onlyFirst', { count: MAX_IMPORT_STOCKS }))
    setLines(summary)
    setAnyMissing(result.missing.length > 0)
    // What could not be added stays for another try, one entry per line, followed by the words
    // beyond the limit. When nothing was added, the text stays as it was typed.
    if (result.added.length > 0) setText([...result.left, ...rest].join('\n'))
    setRunning(false)
    // After a change of account, the journey is somebody else's.
    if (scope && isAccountScopeCurrent(scope)) {
      useOnboardingStore.getState().recordJourneyAction('import', Date.now())
    }
  }

  return {
    text,
    error,
    lines,
    isAnyMissing,
    isRunning,
    change(next: string) {
      tabStore.remove(TEXT_KEY)
      setText(next)
      setError('')
    },
    run: () => void run(),
  }
}
