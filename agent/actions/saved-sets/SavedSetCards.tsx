/*
 * Renders the cards for managing indicator templates and drawing compositions. Each card has its
 * kit inspect the turn and hands the resulting view to the shared ManagedCard, along with the
 * texts for its kind.
 */
import { ManagedCard } from '#agent/actions/cards/ManagedCard.tsx'
import type { ActionCardProps } from '#agent/actions/kinds/ActionKindSpec.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { drawingCompositionKit } from './drawingComposition.ts'
import { compositionSummary, templateSummary } from './savedSetTexts.ts'
import { templateManageKit } from './templateManage.ts'

export function TemplateManageCard(props: ActionCardProps) {
  const { t } = useI18n()
  const view = templateManageKit.inspect(props.turn)
  // Without a payload there is no op to name the button after, so the card shows nothing.
  if (!view.payload) return null
  const { op } = view.payload
  return (
    <ManagedCard
      {...props}
      kind="template_manage"
      ariaLabel={t('chartAgent.memberManage.template.aria')}
      view={view}
      summary={templateSummary(props.turn)}
      apply={t(`chartAgent.memberManage.setOps.${op}`)}
      undoTitle={t('chartAgent.memberManage.template.undoTitle')}
    />
  )
}

export function DrawingCompositionCard(props: ActionCardProps) {
  const { t } = useI18n()
  const view = drawingCompositionKit.inspect(props.turn)
  if (!view.payload) return null
  // The op picks the label of the button: 'rename' reads the text under setOps.rename.
  const { op } = view.payload
  return (
    <ManagedCard
      {...props}
      kind="drawing_composition"
      ariaLabel={t('chartAgent.memberManage.composition.aria')}
      view={view}
      summary={compositionSummary(props.turn)}
      apply={t(`chartAgent.memberManage.setOps.${op}`)}
      undoTitle={t('chartAgent.memberManage.composition.undoTitle')}
    />
  )
}
