import { ManagedCard } from '#agent/actions/cards/ManagedCard.tsx'
import type { ActionCardProps } from '#agent/actions/kinds/ActionKindSpec.ts'
import { communityInstallSummary } from '#agent/actions/scripts/scriptTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { communityInstallKit } from './communityInstall.ts'

/** Installs a script that others have published. */
export function CommunityInstallCard(props: ActionCardProps) {
  const { t } = useI18n()
  const view = communityInstallKit.inspect(props.turn)
  if (!view.payload) return null
  const { author } = view.payload
  const summary = communityInstallSummary(props.turn)
  const text = (name: string, values?: Record<string, string>) => t(`chartAgent.memberManage.community.${name}`, values)
  return (
    <ManagedCard
      {...props}
      kind="community_install"
      ariaLabel={text('aria')}
      view={view}
      summary={summary}
      apply={text('apply')}
      undoTitle={text('undoTitle')}
      note={text('note')}
    >
      <p>{summary}</p>
      {author && <p className="action-card__note">{text('author', { author })}</p>}
    </ManagedCard>
  )
}
