/*
 * Two routes for signed-in users keep the profile survey in a single document of the account.
 * Reading tells only whether that document exists, so a skipped survey counts as completed just
 * like an answered one.
 */
import { readChoice, readText, type Body } from '#local-services/http/readRequest.ts'
import { InvalidField } from '#local-services/http/Refusal.ts'
import type { Api } from '#local-services/operations/api/Api.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import {
  SURVEY_OPTIONS,
  SURVEY_OTHER_MAX_LENGTH,
  SURVEY_QUESTIONS,
  type SurveyAnswers,
} from '#packages/core/wire/support.ts'

const SURVEY = ['account', 'profileSurvey'] as const

export function addSurveyRoutes(api: Api): void {
  api.signedIn('GET', ROUTES.profileSurvey, ({ docs }) => ({ completed: docs.get(...SURVEY) !== undefined }))
  api.signedIn('POST', ROUTES.profileSurvey, ({ docs, body }) => {
    // Answers may replace an earlier skip, but a skip is written only where nothing is stored.
    // Wrong answers throw before `put` is reached.
    if (body['skipped'] !== true) docs.put(...SURVEY, readAnswers(body))
    // Another tab may skip a survey that this one has answered.
    else if (!docs.get(...SURVEY)) docs.put(...SURVEY, { skipped: true })
    return { completed: true }
  })
}

function readAnswers(body: Body): SurveyAnswers {
  const answers: SurveyAnswers = {}
  for (const question of SURVEY_QUESTIONS) {
    if (body[question] !== undefined) answers[question] = readChoice(question, body[question], SURVEY_OPTIONS[question])
  }
  // Unknown fields were passed over above, so a body with nothing else ends here.
  if (Object.keys(answers).length === 0) throw new InvalidField('skipped', 'must be true when no question is answered')
  const other = body['referralSourceOther']
  // The free text is ignored, not refused, unless the choice is `other`.
  if (answers.referralSource === 'other' && other !== undefined) {
    answers.referralSourceOther = readText('referralSourceOther', other, SURVEY_OTHER_MAX_LENGTH)
  }
  return answers
}
