// The plan as text, for the day's notes.
import type { Translate } from '#app/i18n/i18n.ts'
import type { ReviewPlan, ReviewPlanTarget } from './ReviewPlan.ts'

interface PlanWords {
  conclusion: string
  memo: string
}

export function buildPlanText(reviewDate: string, plan: ReviewPlan, words: PlanWords, t: Translate): string {
  const text = (name: string, values: Record<string, string>) => t(`reviewFlow.recap.planText${name}`, values)
  const { marketFacts, observationTargets, mainline, plannedNews, holdingActions } = plan
  const [comma, semicolon] = [t('configUi.common.listSeparator'), t('reviewFlow.recap.entrySeparator')]
  const [memo, conclusion] = [words.memo.trim(), words.conclusion.trim()]
  return [
    text('BlockStart', { date: reviewDate }),
    marketFacts.length > 0 && text('Market', { facts: marketFacts.map(({ label }) => label).join(comma) }),
    observationTargets.length > 0 &&
      text('Watch', { items: observationTargets.map((target) => targetText(target, t)).join(comma) }),
    mainline.length > 0 &&
      text('Mainline', { items: mainline.map(({ name, count }) => (count ? `${name}×${count}` : name)).join(comma) }),
    plannedNews.length > 0 && text('News', { items: plannedNews.join(semicolon) }),
    holdingActions.length > 0 &&
      text('Holdings', { items: holdingActions.map(({ name, decision }) => `${name} ${decision}`).join(semicolon) }),
    memo && text('Memo', { text: memo }),
    conclusion && text('Conclusion', { text: conclusion }),
  ]
    .filter(Boolean)
    .join('\n')
}

/** What the user means to do, such as "Probe · at 86 · opens below". Empty when nothing was decided. */
export function planLineText(target: ReviewPlanTarget, t: Translate): string {
  const { stance, priceLevel, condition } = target
  return [
    stance && t(`reviewFlow.recap.stance.${stance}`),
    priceLevel && t('reviewFlow.recap.planPriceInline', { price: priceLevel }),
    condition,
  ]
    .filter(Boolean)
    .join(' · ')
}

/**
 * Puts the plan into a note, in place of the text that the last completion of the day wrote there. A text that somebody
 * has edited since stays, and the new one follows below.
 */
export function mergePlanTextBlock(note: string, planText: string, lastPlanText = ''): string {
  const text = note.trim()
  if (!text) return planText
  const lines = `\n${text}\n`
  const last = lastPlanText.trim()
  const start = last ? lines.indexOf(`\n${last}\n`) : -1
  if (start < 0) return `${text}\n\n${planText}`
  return (lines.slice(0, start + 1) + planText + lines.slice(start + 1 + last.length)).trim()
}

function targetText(target: ReviewPlanTarget, t: Translate): string {
  const { name, newsHitCount, onDragon, note } = target
  const plan = planLineText(target, t)
  return [
    name,
    newsHitCount > 0 && t('reviewFlow.recap.planTextNewsHit', { count: newsHitCount }),
    onDragon && t('reviewFlow.recap.planTextDragonHit'),
    note && t('reviewFlow.recap.planTextNote', { text: note }),
    plan && t('reviewFlow.recap.planTextPlan', { text: plan }),
  ]
    .filter(Boolean)
    .join('')
}
