import { useMemo, useState } from 'react'
import { formatListTime } from '#app/i18n/time/dateTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { TRAINING_ARCHIVE_LIMIT, useTrainingArchive } from '#features/training/archive/trainingArchiveStore.ts'
import { Rate } from './Rate.tsx'

const MAX_ROWS = 100

/** The rounds that this device has kept of questions without the service. */
export function LegacyRecords() {
  const { t } = useI18n()
  const { records } = useTrainingArchive()
  const [isOpen, setOpen] = useState(false)
  const shown = useMemo(
    () => (isOpen ? records.toSorted((a, b) => b.finishedAt - a.finishedAt).slice(0, MAX_ROWS) : []),
    [isOpen, records],
  )
  if (records.length === 0) return null
  return (
    <div className="legacy-records" role="region" aria-label={t('drillUi.legacy.title')}>
      <Button size="sm" variant="ghost" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
        {t('drillUi.legacy.title')} {t('drillUi.legacy.count', { n: records.length })}
      </Button>
      {isOpen && (
        <>
          <ul>
            {shown.map(({ id, finishedAt, symbol, side, returnRate }) => (
              <li key={id}>
                <span>{symbol.name || symbol.code}</span>
                <Rate rate={returnRate} />
                <small>
                  {formatListTime(finishedAt)} {side && t(`miscUi.training.side.${side}`)}
                </small>
              </li>
            ))}
          </ul>
          <p className="hub-note">{t('drillUi.legacy.note', { max: TRAINING_ARCHIVE_LIMIT })}</p>
        </>
      )}
    </div>
  )
}
