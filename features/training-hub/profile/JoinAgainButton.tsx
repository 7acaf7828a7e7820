import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { DrillProfileSettingsDialog } from './DrillProfileSettingsDialog.tsx'

/** Opens the settings in which somebody who has left the boards can join them again. */
export function JoinAgainButton() {
  const { t } = useI18n()
  const [isEditing, setEditing] = useState(false)
  return (
    <>
      <Button onClick={() => setEditing(true)}>{t('drillSessionUi.endBoardOffOpen')}</Button>
      {isEditing && <DrillProfileSettingsDialog open onClose={() => setEditing(false)} />}
    </>
  )
}
