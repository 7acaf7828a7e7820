/*
 * Draws the card for a proposed change of settings. The kit's view of the turn supplies the state
 * and the result of each item, and the text helpers word the summary and the lines. `ManagedCard`
 * receives all of it along with the card's own props.
 */
import { CardItems, ManagedCard } from '#agent/actions/cards/ManagedCard.tsx'
import type { ActionCardProps } from '#agent/actions/kinds/ActionKindSpec.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { settingOpText, settingsChangeSummary } from './settingTexts.ts'
import { settingsChangeKit } from './settingsChange.ts'

export function SettingsChangeCard(props: ActionCardProps) {
  const { t } = useI18n()
  const view = settingsChangeKit.inspect(props.turn)
  // A turn without a settings payload draws nothing.
  if (!view.payload) return null
  const { ops } = view.payload
  return (
    <ManagedCard
      {...props}
      kind="settings_change"
      ariaLabel={t('chartAgent.memberManage.settings.aria')}
      view={view}
      summary={settingsChangeSummary(props.turn)}
      apply={t('chartAgent.memberManage.settings.apply')}
      undoTitle={t('chartAgent.memberManage.settings.undoTitle')}
    >
      <CardItems
        items={ops.map((op) => ({ key: op.setting, text: settingOpText(op) }))}
        results={view.itemResults}
        tool="change_settings"
      />
    </ManagedCard>
  )
}
