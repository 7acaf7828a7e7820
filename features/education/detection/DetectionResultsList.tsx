/*
 * Lists the matches of a scan as buttons, under their count and a button that closes the list. It
 * holds no state of its own: presses go to the parent, which hands back the marked match.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import type { LocatedMatch } from './useLessonPatternDetection.ts'

interface DetectionResultsListProps {
  /**
   * They are shown in the order given. The confidence is a fraction, so 0.72 reads 72%.
   */
  matches: readonly LocatedMatch[]
  /**
   * Compared by identity, so it must be the very object from the matches; an equal copy would
   * leave every row unmarked.
   */
  marked: LocatedMatch | undefined
  onLocate: (match: LocatedMatch) => void
  onClose: () => void
  /** The chart shows something else by now. */
  disabled?: boolean
}

export function DetectionResultsList({ matches, marked, onLocate, onClose, disabled }: DetectionResultsListProps) {
  const { t } = useI18n()
  return (
    <div className="lesson-matches">
      <div className="lesson-matches__head">
        <span>{t('eduPanel.panel.detectFound', { count: matches.length })}</span>
        <Button variant="ghost" size="sm" onClick={onClose}>
          {t('eduPanel.panel.detectClose')}
        </Button>
      </div>
      <div className="lesson-matches__list">
        {matches.map((match, index) => (
          <Button
            key={index}
            variant="ghost"
            size="sm"
            fullWidth
            disabled={disabled}
            aria-current={match === marked}
            title={t('eduPanel.panel.detectLocate')}
            onClick={() => onLocate(match)}
          >
            <span>{match.label}</span>
            <span>{Math.round(match.confidence * 100)}%</span>
            <span>{match.when}</span>
          </Button>
        ))}
      </div>
    </div>
  )
}
