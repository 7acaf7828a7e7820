/*
 * Shows one batch of earned honours, league results and rewards in a single dialog. The batch
 * arrives as a prop and no state is kept here: the dialog is rendered with `open` fixed, and both
 * its own close event and the footer button call `closeHonorNoticeBatch`. Each kind gets a section
 * that vanishes when its list is empty, and the entries share one row layout.
 */
import type { CSSProperties, ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { DialogBody, DialogFooter } from '#app/kit/dialog/dialogParts.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { formatLeagueResult, formatLeagueResultDetail } from '#features/training-hub/league/leagueText.ts'
import { HonorBadge, LeagueTierBadge } from './badges.tsx'
import { closeHonorNoticeBatch, type HonorNoticeBatch } from './honorNotices.ts'
import { formatHonorPeriodLabel, formatRewardNotice, honorTooltipTitle } from './honorTexts.ts'
import './HonorNoticeDialog.css'

/** What has been earned, one after the other. */
export function HonorNoticeDialog({ batch: { honors, rewards, leagues } }: { batch: HonorNoticeBatch }) {
  const { t } = useI18n()
  // Picks the dialog's title: one honour or reward is enough for the general one, while league
  // results alone get their own.
  const onlyLeagues = honors.length + rewards.length === 0
  // A batch of league results alone is a ceremony only if at least one of them is a rise.
  // Otherwise `data-ceremony` becomes undefined, which leaves the attribute out instead of writing
  // "false".
  const isCeremony = !onlyLeagues || leagues.some(({ result }) => result === 'up')
  return (
    <TitledDialog
      open
      onOpenChange={closeHonorNoticeBatch}
      size="sm"
      title={t(onlyLeagues ? 'drillUi.league.notice.dialogTitle' : 'drillHonorUi.notice.dialogTitle')}
    >
      <DialogBody className="honor-notice" data-ceremony={isCeremony || undefined}>
        <Section title={t('drillHonorUi.notice.dialogHonors')} isShown={honors.length > 0}>
          {honors.map((honor, index) => (
            <Item
              key={honor.key}
              index={index}
              badge={<HonorBadge badge={honor} size="lg" showLabel={false} tooltip={false} />}
              title={honorTooltipTitle(honor, t)}
              detail={honor.periods[0] && formatHonorPeriodLabel(honor.key, honor.periods[0], t, honor.leagueTier)}
            />
          ))}
        </Section>
        <Section title={t('drillUi.league.notice.section')} isShown={leagues.length > 0}>
          {leagues.map((league, index) => (
            <Item
              key={league.weekKey}
              index={index}
              badge={<LeagueTierBadge tier={league.tierAfter} size="lg" showLabel={false} tooltip={false} />}
              title={formatLeagueResult(league, t)}
              detail={formatLeagueResultDetail(league, t)}
            />
          ))}
        </Section>
        <Section title={t('drillHonorUi.notice.dialogRewards')} isShown={rewards.length > 0}>
          {rewards.map((reward, index) => (
            <Item key={reward.id} index={index} title={formatRewardNotice(reward, t)} />
          ))}
        </Section>
      </DialogBody>
      <DialogFooter>
        <Button variant="primary" onClick={closeHonorNoticeBatch}>
          {t('drillHonorUi.notice.close')}
        </Button>
      </DialogFooter>
    </TitledDialog>
  )
}

/**
 * Returns null for an empty list, so that no heading stands without entries below it.
 */
function Section({ title, isShown, children }: { title: string; isShown: boolean; children: ReactNode }) {
  if (!isShown) return null
  return (
    <section>
      <h3>{title}</h3>
      <ul>{children}</ul>
    </section>
  )
}

interface ItemProps {
  /**
   * Counts from 0 within each section, so the first honour and the first league result have the
   * same step.
   */
  index: number
  /**
   * Rewards come without one and show text only.
   */
  badge?: ReactNode
  title: string
  detail?: string | undefined
}

function Item({ index, badge, title, detail }: ItemProps) {
  // The position goes to the stylesheet as the custom property `--step`. React's style type
  // doesn't know such names, hence the cast.
  return (
    <li style={{ '--step': index } as CSSProperties}>
      {badge}
      <div>
        <strong>{title}</strong>
        {detail && <p>{detail}</p>}
      </div>
    </li>
  )
}
