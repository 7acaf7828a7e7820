/*
 * Takes a recording from a multipart form, checks it, and returns what was said in it as text. The
 * form is read first, then come the checks for a speech model, for consent and for the length of
 * the sound, and only then is a model server opened. Hints from the page travel along to help with
 * spelling and to find the instruments that were named.
 */
import type { Context } from 'hono'
import { callerOf } from '#local-services/http/callerOf.ts'
import { readList, readRecord, readText } from '#local-services/http/readRequest.ts'
import { InvalidField } from '#local-services/http/Refusal.ts'
import type { Api } from '#local-services/operations/api/Api.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import { BUILT_IN_MODEL_ID, CHART_AGENT_ROOT, MAX_VOICE_SECONDS } from '#packages/core/agent/contract.ts'
import { AGENT_SCHEMA_LIMITS } from '#packages/core/agent/schemaLimits.ts'
import type { VoiceHints } from '#packages/core/agent/voice.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { wavSeconds } from './wavSeconds.ts'

/** A second at the fastest rate has this many. */
const BYTES_PER_SECOND = 48_000 * 2
/** The page stops a recording by a timer. */
const LATENESS_SECONDS = 1
const HINTS_BYTES = 2 ** 16
/**
 * A maximum of 60 seconds, for example, would allow 61 × 96,000 + 65,536 = 5,921,536 bytes. The
 * last part leaves room for the hints and the form's own lines.
 */
const LIMITS = {
  readsBody: true,
  maxBodyBytes: (MAX_VOICE_SECONDS + LATENESS_SECONDS) * BYTES_PER_SECOND + HINTS_BYTES,
}
const { VoiceHints: HINTS, VoiceInstrument: INSTRUMENT } = AGENT_SCHEMA_LIMITS

export function addVoiceRoute(api: Api, { agent, catalogue }: Operations): void {
  api.signedInWithWait(
    'POST',
    `${CHART_AGENT_ROOT}/voice:transcribe`,
    async ({ context, docs }) => {
      const { audio, hints, isPolishing } = await readForm(context)
      if (!agent.models.hearsSpeech) throw new Failure('NOT_FOUND')
      // What is said leaves this machine like what is typed.
      if (agent.consent.isMissing(docs)) throw new Failure('CHART_AGENT_CONSENT_REQUIRED')
      const seconds = wavSeconds(audio)
      // Zero is refused along with undefined: a file that ends after its header has no sound.
      if (!seconds || seconds > MAX_VOICE_SECONDS + LATENESS_SECONDS) throw new Failure('CHART_AGENT_VOICE_INVALID')
      // The module is loaded when the first valid recording arrives, while the server is being
      // opened.
      const [{ transcribe }, server] = await Promise.all([import('./transcribe.ts'), agent.models.openServer()])
      const chosen = agent.models.choose(docs, undefined)
      // With the built-in model, or when the page didn't ask for tidying, there is no polisher and
      // the transcript is the text. The signal ends the work when the caller hangs up.
      const transcription = await transcribe(server, {
        audio,
        hints,
        polisher: isPolishing && chosen !== BUILT_IN_MODEL_ID ? chosen : undefined,
        catalogue: catalogue(),
        signal: callerOf(context).hangUp,
      })
      return () => transcription
    },
    LIMITS,
  )
}

async function readForm({ req }: Context) {
  // A body that isn't a form leaves every field undefined, so it is refused below for its missing
  // audio.
  const form = await req.formData().catch(() => undefined)
  const [audio, hints, polish] = ['audio', 'hints', 'polish'].map((name) => form?.get(name))
  if (!(audio instanceof File)) throw new InvalidField('audio', 'must be a file in a multipart form')
  return {
    audio: Buffer.from(await audio.arrayBuffer()),
    hints: readHints(typeof hints === 'string' ? parseJson(hints) : {}),
    isPolishing: polish === 'true',
  }
}

function readHints(value: unknown): VoiceHints {
  const { instruments = [], terms = [] } = readRecord('hints', value)
  return {
    instruments: readList('instruments', instruments, HINTS.instruments.maxItems).map((item) => {
      const { name, code, instrumentId } = readRecord('Each instrument', item)
      // Absent fields are left out. An instrument without an id is later told apart from others by
      // its name.
      return withoutUndefined({
        name: readText('name', name, INSTRUMENT.name.maxLength * 2),
        code: code === undefined ? undefined : readText('code', code, INSTRUMENT.code.maxLength),
        instrumentId:
          instrumentId === undefined
            ? undefined
            : readText('instrumentId', instrumentId, INSTRUMENT.instrumentId.maxLength),
      })
    }),
    terms: readList('terms', terms, HINTS.terms.maxItems).map((term) =>
      readText('Each term', term, HINTS.terms.maxLength * 2),
    ),
  }
}
