/*
 * Runs the agent against a scripted model server and checks what becomes of the model's output:
 * figures compared with the data read, a failing model replaced by built-in rules, scripts, images
 * and speech. The tests open their own server and stage through one helper, and queue the replies
 * before the step that makes the product ask for them. The server also keeps what it was sent,
 * which is how the tests see that a picture and a recording have really arrived.
 */
import { expect, test } from 'vitest'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import {
  modelEvent,
  openModelServer,
  type RawReply,
  type TestModelServer,
} from '#local-services/operations/agent/modelServer.testing.ts'
import { answersIn, ask, openAgent, untilRecorded } from './agentJourney.ts'

const KEY = 'secret-91c4'

/**
 * The given settings are spread last, so a test can add abilities such as images or voice and
 * could also replace one of the defaults.
 */
async function openWithModel(settings: Record<string, string> = {}) {
  const model = await openModelServer()
  const stage = await OwnStage.open({
    // A microphone that beeps, and needs no permission.
    browserArguments: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'],
    settings: {
      KESTRUNE_MODEL_URL: model.url.href,
      KESTRUNE_MODEL_NAME: 'Oracle',
      KESTRUNE_MODEL_KEY: KEY,
      ...settings,
    },
  })
  const { page, panel } = await openAgent({}, (path, options) => stage.openProduct(path, options))
  return { model, stage, page, panel }
}

/** Writes about the first figure with decimals in the last tool's result. */
function tellFigure(model: TestModelServer, text: (figure: string) => string): RawReply {
  return (response) => {
    // A decimal point is required: 1,234.50 is taken whole, while a bare 20 is passed over. A
    // result without such a figure makes the reply throw.
    const [figure] = /\d[\d,]*\.\d+/.exec(model.asked.at(-1)!.body.messages.at(-1)!.content)!
    response.writeHead(200, { 'Content-Type': 'text/event-stream' })
    response.end(modelEvent({ content: text(figure) }) + 'data: [DONE]\n\n')
  }
}

test('a model answers from what it has read, and the built-in rules take over when it is gone', async () => {
  const { model, page, panel } = await openWithModel()
  // The words that come along with a tool call are not part of the answer, which is checked below.
  // The second reply mixes a figure from the data with 987,654, which no tool has returned, so
  // only the latter may be reported.
  model.follow(
    { text: 'Let me see.', calls: [['calculate_summary', {}]] },
    tellFigure(model, (figure) => `The price stands at ${figure}. Next is 987,654.`),
  )
  const answer = await ask(panel, 'Was last week wilder than the one before?')
  await answer.getByText('The price stands at').waitFor()
  expect(await answer.textContent()).not.toContain('Let me see')
  await answer.getByText('No data was read for: 987,654').waitFor()
  await answer.getByRole('button', { name: 'Source 1' }).click()

  // From here on the model can't be reached. The question fails once, comes back into the input,
  // and is sent again from there with a second Enter.
  model.close()
  await panel.locator('textarea').fill('What is the latest price?')
  await panel.locator('textarea').press('Enter')
  await panel.getByText('Oracle could not answer. Answers now come from: Built-in rules (no AI)').waitFor()
  await expect.poll(() => panel.locator('textarea').inputValue()).toBe('What is the latest price?')
  await panel.locator('textarea').press('Enter')
  // The index counts from zero, so this waits for the second answer.
  await answersIn(panel).nth(1).waitFor()
  // The key is known to the service alone, and must not turn up in the page's markup.
  expect(await page.content()).not.toContain(KEY)
})

test('a script that the model has written runs in the studio, and its card tells how it went', async () => {
  const { model, panel } = await openWithModel()
  const code = `//@version=5
strategy("Cross")
if ta.crossover(ta.sma(close, 5), ta.sma(close, 20))
    strategy.entry("L", strategy.long)
if ta.crossunder(ta.sma(close, 5), ta.sma(close, 20))
    strategy.close("L")`
  // Only the first match is replaced, and crossunder doesn't contain the word, so exactly one call
  // becomes the unknown ta.crosses.
  const wrong = code.replace('crossover', 'crosses')
  model.follow({ calls: [['write_pine_script', { code: wrong }]] }, { text: 'Here it is.' })
  const answer = await ask(panel, 'Write a strategy that buys when two averages cross')
  await answer.getByText('Line 3: Unknown function: ta.crosses').waitFor()

  // The click on Fix it sends the next question, so the mended script has to be queued before it.
  model.follow({ calls: [['write_pine_script', { code }]] }, { text: 'Mended.' })
  await answer.getByRole('button', { name: 'Fix it' }).click()
  const mended = answersIn(panel).nth(1)
  await mended.getByRole('button', { name: 'Backtest' }).click()
  await mended.getByText('Shown on the chart').waitFor()
  // The backtest is reported in an answer of its own, the third one.
  await answersIn(panel).nth(2).getByText('in the script studio').waitFor()
})

test('a screenshot goes with the question, and stays beside it', async () => {
  const { model, page, panel } = await openWithModel({ KESTRUNE_MODEL_IMAGES: 'Oracle' })
  await panel.getByRole('button', { name: 'More tools' }).click()
  // The wait starts before the click, as the event of the file chooser would otherwise be missed.
  // It is awaited only once the menu item has been clicked.
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('menuitem', { name: 'Add images' }).click()
  const picture = { name: 'screen.png', mimeType: 'image/png', buffer: await page.screenshot() }
  // A picture and a text file are chosen together: the text file must bring up the message, and
  // the picture must be kept nevertheless.
  await (await chooser).setFiles([picture, { name: 'notes.txt', mimeType: 'text/plain', buffer: Buffer.from('x') }])
  await panel.getByText('Choose a JPEG').waitFor()
  await panel.getByRole('link', { name: 'Open image 1' }).waitFor()
  const answer = await ask(panel, 'What does this show?')
  await answer.getByRole('img', { name: 'Image 1' }).waitFor()
  // The first 1000 characters of the base64 text are enough to recognise the picture in the
  // request.
  expect(JSON.stringify(model.asked[0]!.body.messages)).toContain(picture.buffer.toString('base64').slice(0, 1000))
})

test('a spoken question is written down, corrected and sent', async () => {
  const { model, panel } = await openWithModel({ KESTRUNE_MODEL_VOICE: 'Ears' })
  model.speech = 'um is bitcoin rising'
  model.follow({ text: 'Is Bitcoin rising?' })
  await panel.getByRole('button', { name: 'Spoken question' }).click()
  await untilRecorded(panel)
  await panel.getByRole('button', { name: 'Write it down' }).click()
  const input = panel.locator('textarea')
  await expect.poll(() => input.inputValue()).toBe('Is @Bitcoin rising?')
  await panel.getByRole('button', { name: 'Use exact words' }).click()
  expect(await input.inputValue()).toBe('um is bitcoin rising')
  // Goes back to the tidied text, so that both directions of the switch are tried before the
  // question is sent.
  await panel.getByRole('button', { name: 'Use tidied text' }).click()
  const recording = model.heard[0]!['file'] as Buffer
  // In a WAV file with the usual header of 44 bytes, the sample rate stands at byte 24 as a
  // little-endian number, and the samples follow the header. A recording of pure zeros would give
  // 0 as its loudest byte.
  const [rateHz, loudest] = [recording.readUInt32LE(24), Math.max(...recording.subarray(44))]
  expect({ rateHz, hasSound: loudest > 0 }).toEqual({ rateHz: 16_000, hasSound: true })
  model.follow({ text: 'It is.' })
  await input.press('Enter')
  await answersIn(panel).getByText('It is.').waitFor()
})
