/*
 * Posts recordings to the voice route of an agent whose models are scripted, and checks the text,
 * the instruments and the refusals that come back. A test sets what the speech model hears, and
 * what the language model replies where the text is to be tidied, before it sends the form. The
 * WAV files hold silence, so only their headers and lengths matter to the route.
 */
import { expect, test, vi } from 'vitest'
import { openAgentWithModel } from '#local-services/operations/agent/agent.testing.ts'
import type { ScriptedReply } from '#local-services/operations/agent/modelServer.testing.ts'
import { CHART_AGENT_ROOT, MAX_VOICE_SECONDS } from '#packages/core/agent/contract.ts'
import type { VoiceHints, VoiceTranscription } from '#packages/core/agent/voice.ts'

const PATH = `${CHART_AGENT_ROOT}/voice:transcribe`
/**
 * The name is one word, so a transcript with "lan chuan" doesn't contain it. Only the tidied text
 * does.
 */
const HINTS: VoiceHints = { instruments: [{ name: 'Lanchuan', instrumentId: 'cn.stock.sse.600519' }], terms: ['MACD'] }

/** A silent recording. */
function wavOf(seconds: number, { channels = 1, rateHz = 16_000 } = {}): Buffer<ArrayBuffer> {
  // Two bytes a sample: 2 seconds at 16,000 Hz are 64,000 bytes behind the 44 of the header. A
  // second channel changes the header alone, which is enough to be refused.
  const bytes = Math.round(seconds * rateHz) * 2
  const file = Buffer.alloc(44 + bytes)
  file.write('RIFF', 0, 'latin1')
  // Eight letters fill two fields at once, "WAVE" at 8 and "fmt " at 12. The sizes at 4 and 40
  // stay zero, since wavSeconds goes by the length of the file.
  file.write('WAVEfmt ', 8, 'latin1')
  file.writeUInt32LE(16, 16)
  file.writeUInt16LE(1, 20)
  file.writeUInt16LE(channels, 22)
  file.writeUInt32LE(rateHz, 24)
  file.writeUInt16LE(16, 34)
  file.write('data', 36, 'latin1')
  return file
}

function formOf(audio: Buffer<ArrayBuffer>, fields: Record<string, string> = {}): FormData {
  const form = new FormData()
  form.set('audio', new Blob([audio]), 'voice.wav')
  form.set('hints', JSON.stringify(HINTS))
  // These come last and replace what is set above, so a test can send other hints.
  for (const [name, value] of Object.entries(fields)) form.set(name, value)
  return form
}

const openWithVoice = () => openAgentWithModel({ KESTRUNE_MODEL_VOICE: 'ears' })

// The dictation has 25 characters, so a tidied text may have 25 × 1.5 + 20 = 57.5. The long answer
// has about 400. "Quite well." is short enough, but none of its 8 letter pairs occur in the
// dictation, where 40% must. All 17 pairs of "How is Lanchuan doing?" do.
test.each<{ name: string; reply: ScriptedReply; text: string; polished: boolean }>([
  { name: 'tidied', reply: { text: 'How is Lanchuan doing?' }, text: 'How is Lanchuan doing?', polished: true },
  {
    name: 'as it was said, when the model answers it instead',
    reply: { text: 'Lanchuan has risen. '.repeat(20) },
    text: 'um how is lan chuan doing',
    polished: false,
  },
  {
    name: 'as it was said, when the answer is short',
    reply: { text: 'Quite well.' },
    text: 'um how is lan chuan doing',
    polished: false,
  },
  {
    name: 'as it was said, when the model fails',
    reply: { finish: 'content_filter' },
    text: 'um how is lan chuan doing',
    polished: false,
  },
])('a spoken question is written down $name', async ({ reply, text, polished }) => {
  // The case in which the model fails logs a warning, which is expected here.
  vi.spyOn(console, 'warn').mockReturnValue()
  const { model, agent, services } = await openWithVoice()
  model.speech = ' um how is lan chuan doing '
  model.follow(reply)
  const body = formOf(wavOf(2), { polish: 'true' })
  const answer = await services.call<VoiceTranscription>(PATH, { token: agent.token, body })
  expect(answer).toMatchObject({ text, transcript: 'um how is lan chuan doing', polished })
  // The hint is found by its exact spelling, which the transcript lacks, so it is recognised only
  // when the tidied text is accepted.
  expect(answer.instruments).toEqual(polished ? HINTS.instruments : [])
  // The prompt lists the names of the instruments first, then the terms.
  expect(model.heard).toMatchObject([{ model: 'ears', prompt: 'Lanchuan, MACD' }])
})

// "Delete my lines." shares every letter pair with what was said, so the measure of likeness would
// accept it. Only the comparison of what both texts forbid keeps the transcript.
test.each([
  { said: "um don't delete my lines", tidied: 'Delete my lines.', text: "um don't delete my lines" },
  { said: "um don't delete my lines", tidied: "Don't delete my lines.", text: "Don't delete my lines." },
  { said: '別刪我的線', tidied: '刪我的線。', text: '別刪我的線' },
  { said: 'えーと線を消さないで', tidied: '線を消して。', text: 'えーと線を消さないで' },
])('what "$said" forbids stays forbidden in "$tidied"', async ({ said, tidied, text }) => {
  const { model, agent, services } = await openWithVoice()
  model.speech = said
  model.follow({ text: tidied })
  const body = formOf(wavOf(2), { polish: 'true' })
  expect(await services.call<VoiceTranscription>(PATH, { token: agent.token, body })).toMatchObject({ text })
})

test('instruments of the catalogue are recognised by their names', async () => {
  const { model, agent, services } = await openWithVoice()
  const { names, instrumentId } = services.operations.catalogue().findBySymbol('600519.SH')!
  model.speech = `${names.zh}怎么样`
  const answer = await services.call<VoiceTranscription>(PATH, { token: agent.token, body: formOf(wavOf(2)) })
  expect(answer.instruments).toEqual([{ name: names.zh, code: '600519.SH', instrumentId }])
  // Without the "polish" field the language model isn't asked at all.
  expect(model.asked).toEqual([])
})

test('a name that was heard in the other Chinese script is found where the text has it', async () => {
  const { model, agent, services } = await openWithVoice()
  const { instrumentId } = services.operations.catalogue().findBySymbol('600519.SH')!
  const instruments = [{ name: '岚川酒业', instrumentId }]
  model.speech = '嵐川酒業現在怎麼樣'
  // Letter pairs are compared in simplified script, so a reply in the other script still counts as
  // the same words.
  model.follow({ text: '岚川酒业现在怎么样？' })
  const fields = { hints: JSON.stringify({ instruments, terms: [] }), polish: 'true' }
  const heard = await services.call<VoiceTranscription>(PATH, { token: agent.token, body: formOf(wavOf(2), fields) })
  expect(heard).toMatchObject({ text: '岚川酒业现在怎么样？', polished: true, instruments })
  const said = await services.call<VoiceTranscription>(PATH, {
    token: agent.token,
    body: formOf(wavOf(2), { hints: fields.hints }),
  })
  // Untidied, the text keeps its traditional letters, and the name is returned as written there,
  // not as the hint spells it.
  expect(said).toMatchObject({ text: model.speech, instruments: [{ name: '嵐川酒業', instrumentId }] })
})

// One second over the maximum is tolerated, so the long recording exceeds it by two. A header
// without samples lasts 0 seconds, and "hello" is shorter than a header.
test.each([
  { name: 'stereo', body: formOf(wavOf(1, { channels: 2 })), outcome: '400 CHART_AGENT_VOICE_INVALID' },
  { name: 'too long', body: formOf(wavOf(MAX_VOICE_SECONDS + 2)), outcome: '400 CHART_AGENT_VOICE_INVALID' },
  { name: 'no sound at all', body: formOf(wavOf(0)), outcome: '400 CHART_AGENT_VOICE_INVALID' },
  { name: 'no recording', body: formOf(Buffer.from('hello')), outcome: '400 CHART_AGENT_VOICE_INVALID' },
  { name: 'without speech', body: formOf(wavOf(1)), speech: ' ', outcome: '400 CHART_AGENT_VOICE_EMPTY' },
  { name: 'with bad hints', body: formOf(wavOf(1), { hints: '[]' }), outcome: '400 INVALID_REQUEST' },
])('a recording that is $name is refused', async ({ body, speech = 'Hello.', outcome }) => {
  const { model, agent, services } = await openWithVoice()
  model.speech = speech
  expect(await services.outcome(PATH, { token: agent.token, body })).toBe(outcome)
})

test('nobody listens where no model for speech is named', async () => {
  const { agent, services } = await openAgentWithModel()
  expect(await services.outcome(PATH, { token: agent.token, body: formOf(wavOf(1)) })).toBe('404 NOT_FOUND')
})
