/*
 * Lets the model hand the user a Pine script, once it has been tried on real bars. The result has
 * two parts: the draft keeps the source and the errors as they were reported, and the data carry
 * the same check with its messages put into words for the reader's language. A script that fails
 * is still a normal result with a draft, so that the model can read the errors and call again.
 */
import { problemText } from '#local-services/operations/agent/wording/problemText.ts'
import { hash } from 'node:crypto'
import { z } from 'zod'
import { cutText } from '#local-services/operations/agent/blocks/draftBlock.ts'
import type { BacktestFailure } from '#local-services/operations/agent/backtest/runBacktest.ts'
import {
  MAX_DRAFT_ERRORS,
  type PineDraft,
  type PineDraftCheck,
  type PineDraftError,
} from '#packages/core/agent/pineDraft.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { MAX_PINE_SCRIPT_LENGTH } from '#pine/limits.ts'
import { detectScriptKind } from '#pine/reading/declarationTitle.ts'
import { defineTool, type Reading } from './AgentTool.ts'
import { chooseSeries } from './chosenSeries.ts'
import { librariesFor, readScripts } from './runStrategy.ts'

/**
 * Both limits hold for one error. Together with MAX_DRAFT_ERRORS they bound what a failing script
 * adds to the answer.
 */
const MAX_MESSAGE_LENGTH = 300
const MAX_NAME_LENGTH = 100

const args = z.object({
  code: z
    .string()
    .min(1)
    .max(MAX_PINE_SCRIPT_LENGTH)
    .describe('The whole script: "//@version=5", then one indicator() or strategy() call, then the rest.'),
})

/** Only its last script stays with the answer, so a mended one takes the place of the one before. */
export const writePineScript = defineTool({
  purpose:
    "Gives the user a script in the Pine language: a card below the answer shows its code and can run and save it. The script is run on the chart's bars first. When that brings errors, mend them and call this again.",
  args,
  gives: undefined,
  hasOthersWords: false,
  async run({ code }: z.output<typeof args>, reading) {
    const check = await checkDraft(code, reading)
    // Each call makes a new draftId, also for a mended script. The kind is read from the text, so
    // a script that failed has one as well. A list of errors means check_failed even when it is
    // empty; only its absence means compiled.
    const draft: PineDraft = {
      draftId: crypto.randomUUID(),
      language: 'pine',
      kind: detectScriptKind(code),
      source: code,
      sourceSha256: hash('sha256', code),
      validationState: check.errors ? 'check_failed' : 'compiled',
      check,
    }
    const errors = check.errors?.map((error) => {
      return { ...error, message: problemText(error.message, reading.language) }
    })
    // The reworded errors come after the check, so they replace its own. Without errors nothing is
    // spread, and the field stays absent.
    return { data: { state: draft.validationState, ...check, ...(errors && { errors }) }, draft }
  },
})

async function checkDraft(code: string, reading: Reading): Promise<PineDraftCheck> {
  const { markets, request, turns } = reading
  // A script needs bars to run on, also when the question is about no chart.
  const instrumentId = request.context ? undefined : markets.catalogue.instruments[0]!.instrumentId
  const { instrument, interval, adjustment } = chooseSeries({ instrumentId }, reading)
  const reply = await reading.backtests.run(turns.party, {
    ...markets.coordinates,
    purpose: 'draft',
    instrumentId: instrument.instrumentId,
    interval,
    adjustment,
    code,
    libraries: librariesFor(code, await readScripts(reading)),
  })
  if ('draft' in reply) return { stage: 'run', ...reply.draft }
  // A reply without a draft has a list of failures, a single error, or neither. The last two
  // become a list of one, so the steps below know one form only; with neither, the message is
  // empty.
  const failures: BacktestFailure[] =
    'failures' in reply
      ? reply.failures
      : [
          {
            type: 'error' in reply && reply.wasTooSlow ? 'timeout' : 'runtime',
            message: 'error' in reply ? reply.error : '',
          },
        ]
  // One parse failure among several is enough for the stage `compile`. This looks at all failures,
  // before the list is cut.
  const isParsed = failures.every(({ type }) => type !== 'parse')
  return {
    stage: isParsed ? 'run' : 'compile',
    bars: 0,
    plots: 0,
    errors: failures.slice(0, MAX_DRAFT_ERRORS).map(toError),
  }
}

function toError({ type, message, line, column, name }: BacktestFailure): PineDraftError {
  // A line or column of 0 counts as unknown and is dropped like a missing one.
  return withoutUndefined({
    type,
    message: cutText(message, MAX_MESSAGE_LENGTH),
    line: line || undefined,
    column: column || undefined,
    name: name && cutText(name, MAX_NAME_LENGTH),
  })
}
