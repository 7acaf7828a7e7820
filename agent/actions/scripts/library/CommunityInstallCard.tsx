/*
 * Draws the card of a community_install action: the kit's inspect reads the turn into a view, and
 * ManagedCard gets that view together with texts derived from the same turn. ScriptAuthor needs no
 * more than the turn, so it does not depend on the other props of the card.
 */
import { ManagedCard } from '#agent/actions/cards/ManagedCard.tsx'
import type { ActionCardProps, ActionDetailsProps } from '#agent/actions/kinds/ActionKindSpec.ts'
import { communityInstallSummary } from '#agent/actions/scripts/scriptTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { communityInstallKit } from './communityInstall.ts'

/** Installs a script that others have published. */
export function CommunityInstallCard(props: ActionCardProps) {
  const { t } = useI18n()
  const view = communityInstallKit.inspect(props.turn)
  // A turn without an install payload gets no card.
  if (!view.payload) return null
  const summary = communityInstallSummary(props.turn)
  const text = (name: string) => t(`chartAgent.memberManage.community.${name}`)
  return (
    <ManagedCard
      {...props}
      kind="community_install"
      ariaLabel={text('aria')}
      view={view}
      summary={summary}
      apply={text('apply')}
      undoTitle={text('undoTitle')}
    >
      <p>{summary}</p>
      <ScriptAuthor turn={props.turn} />
    </ManagedCard>
  )
}

/** Whose script it is, for a user who has to trust it. */
export function ScriptAuthor({ turn }: Pick<ActionDetailsProps, 'turn'>) {
  const { t } = useI18n()
  const author = turn.action?.communityInstall?.author
  // With no author in the action nothing is rendered.
  return author && <p className="action-card__note">{t('chartAgent.memberManage.community.author', { author })}</p>
}
