/*
 * Shows traders a table of facts, a trial of the Agent and a field for their old watchlist, all on
 * one screen. The reading goes through the same hook as the newcomer's step, so a guest signs in
 * first and the reading then goes on by itself. The import's text, progress and result come from
 * the parent, and this screen only displays them and passes on input. Leaving for the map or
 * closing is also left to the parent.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Textarea } from '#app/kit/form/field/Textarea.tsx'
import { useOneClickRead } from '#features/first-steps/first-minute/useOneClickRead.ts'
import { byEdition } from '#packages/core/markets/edition.ts'
import { useOnboardingStore } from '#state/onboarding/useOnboardingStore.ts'
import type { WatchlistImport } from './useWatchlistImport.ts'
import './VeteranScreen.css'

/** What a trader asks first of any charting program. Each row has a label and a value. */
const COMPARISON_ROWS = byEdition({
  cn: ['markets', 'indicators', 'scripts', 'charts', 'replay', 'shortcuts'],
  global: ['marketsGlobal', 'indicators', 'scripts', 'charts', 'replay', 'shortcuts'],
})

interface VeteranScreenProps {
  titleId: string
  /**
   * Held by the parent, so pasted text is still there after a visit to the map, when this screen
   * is mounted anew.
   */
  watchlistImport: WatchlistImport
  onOpenMap: () => void
  onClose: () => void
}

/** For traders who know such programs: what this one has, and their old watchlist brought along. */
export function VeteranScreen({ titleId, watchlistImport, onOpenMap, onClose }: VeteranScreenProps) {
  const { t } = useI18n()
  const text = (key: string) => t(`shellUi.firstMinute.veteran.${key}`)
  // The callback runs only once a request has really been made. A guest's press, which leads to
  // the sign-in, or a request refused during a replay is not recorded as a trial.
  const read = useOneClickRead(() => useOnboardingStore.getState().recordJourneyAction('tryAi', Date.now()))
  // No lines means no result to show, and then the note about missing entries stays away too.
  // During a run the field is read-only, so the text cannot change under the import.
  const { lines, isAnyMissing, isRunning } = watchlistImport
  return (
    <>
      <h2 id={titleId}>{text('title')}</h2>
      <dl className="veteran-facts">
        {COMPARISON_ROWS.map((row) => (
          <div key={row}>
            <dt>{text(`rows.${row}.label`)}</dt>
            <dd>{text(`rows.${row}.value`)}</dd>
          </div>
        ))}
      </dl>
      <h3 className="veteran-heading">{text('extrasTitle')}</h3>
      <ul className="veteran-extras">
        <li>
          {text('extras.ai')}
          <Button size="sm" loading={read.asked} onClick={read.run}>
            {text(read.isSignedIn ? 'tryAi' : 'tryAiLogin')}
          </Button>
        </li>
        <li>{text('extras.pine')}</li>
        <li>{text('extras.research')}</li>
      </ul>
      <h3 className="veteran-heading">{text('importTitle')}</h3>
      <p>{text('importHint')}</p>
      <Textarea
        fullWidth
        className="veteran-import"
        rows={2}
        spellCheck={false}
        aria-label={text('importTitle')}
        placeholder={text('importPlaceholder')}
        error={watchlistImport.error}
        readOnly={isRunning}
        value={watchlistImport.text}
        onChange={({ target }) => watchlistImport.change(target.value)}
      />
      <Button variant="primary" fullWidth loading={isRunning} onClick={watchlistImport.run}>
        {text(read.isSignedIn ? 'importRun' : 'importLogin')}
      </Button>
      {lines.length > 0 && (
        <div role="status">
          <p>{lines.join(' · ')}</p>
          {isAnyMissing && <p>{t('chartUi.quickSearch.invented')}</p>}
        </div>
      )}
      <footer>
        <Button variant="ghost" onClick={onOpenMap}>
          {text('more')}
        </Button>
        <Button onClick={onClose}>{text('close')}</Button>
      </footer>
    </>
  )
}
