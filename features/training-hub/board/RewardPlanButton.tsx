/*
 * Opens a popover that lists the reward plan of each board period. The plan of the shown period
 * comes in as a prop, while OtherTier reads the remaining ones through a shared loader that keeps
 * them for five minutes. Both ways end in Tier, which draws the places, their points and the
 * conditions.
 */
import { Gift } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { drillApi } from '#features/training/session/drillApi.ts'
import { BOARD_PERIODS, type BoardPeriod } from '#packages/core/wire/drillHub.ts'
import { createSharedLoader } from '#services/sharedReads/sharedLoad.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { HubPopover } from '#features/training-hub/HubPopover.tsx'
import { pointsText } from '#features/training-hub/honors/honorTexts.ts'
import { periodTabText } from '#features/training-hub/hub/hubTexts.ts'
import { useRecord } from '#features/training-hub/hub/useHubRead.ts'
import { parseBoardPage } from '#features/training-hub/model/boardPage.ts'
import type { RewardPlan } from '#features/training-hub/model/rewards.ts'
import { InviteLinkButton } from './InviteLinkButton.tsx'
import { rewardConditionLines } from './rewardTexts.ts'

/** The plans of the other periods hardly change while somebody compares them. */
const plans = createSharedLoader<RewardPlan | null>({ defaultMaxAgeMs: 5 * MINUTE_MS })

interface RewardPlanProps {
  period: BoardPeriod
  plan: RewardPlan
  /** The shown period still runs, so that others can join it. */
  isCurrent?: boolean
}

/** What each period gives its first three. */
export function RewardPlanButton(props: RewardPlanProps) {
  const { t } = useI18n()
  return (
    <HubPopover
      title={t('drillHonorUi.reward.title')}
      trigger={(button) => (
        <Button {...button} size="sm" variant="ghost" icon={<Icon icon={Gift} />}>
          {t('drillHonorUi.reward.button')}
        </Button>
      )}
    >
      {BOARD_PERIODS.map((period) =>
        period === props.period ? <Tier key={period} {...props} /> : <OtherTier key={period} period={period} />,
      )}
      <p>{t('drillHonorUi.reward.note')}</p>
    </HubPopover>
  )
}

/**
 * Leaves isCurrent unset when it draws its Tier, so the invitation can only appear under the
 * period the board shows.
 */
function OtherTier({ period }: { period: BoardPeriod }) {
  const { t } = useI18n()
  // The period is the key of both the record and the shared load. The plan is taken out of a whole
  // board page, and only the plan is kept.
  const { data, status } = useRecord(period, (signal) =>
    plans.load(
      period,
      signal,
      async (shared) => parseBoardPage(period, await drillApi.board(period, '', shared)).rewardPlan,
    ),
  )
  // Data is tested before the status, so a plan at hand is shown whatever the status says. Ready
  // without data means that the period has no plan, and its section is left out.
  if (data) return <Tier period={period} plan={data} />
  if (status === 'ready') return null
  return (
    <section>
      <h4>{periodTabText(period, t)}</h4>
      <p>{t(status === 'error' ? 'drillHonorUi.reward.tierFailed' : 'drillHonorUi.reward.tierLoading')}</p>
    </section>
  )
}

function Tier({ period, plan, isCurrent = false }: RewardPlanProps) {
  const { t } = useI18n()
  // A plan that is switched off or has no places gives no section at all, not even a heading. The
  // invitation further down needs a running period that still lacks its qualification.
  if (!plan.enabled || plan.items.length === 0) return null
  return (
    <section>
      <h4>{periodTabText(period, t)}</h4>
      <ol>
        {plan.items.map(({ rank, points }) => (
          <li key={rank}>
            <span>{t('drillUi.rank.rankN', { n: rank })}</span>
            <span>{pointsText(points, t)}</span>
          </li>
        ))}
      </ol>
      {rewardConditionLines(plan, period, t).map((line) => (
        <p key={line}>{line}</p>
      ))}
      {isCurrent && !plan.qualified && <InviteLinkButton />}
    </section>
  )
}
