// A day with the agent: what it tells about the chart, what it does to the workspace, and how that is taken back.
import type { Locator } from 'playwright'
import { expect, test } from 'vitest'
import { answersIn, ask, dragOver, extremesOf, untilRecorded, visibleBars } from '#e2e/agent/agentJourney.ts'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { openModelServer } from '#local-services/operations/agent/modelServer.testing.ts'
import { arrive, closeWithEscape, DAY_TIMEOUT_MS } from './anyDay.ts'
import type { Language, Trader } from './Trader.ts'

/**
 * The offset is part of the text, so the moment is the same in whatever time zone the tests run.
 */
const MORNING_MS = Date.parse('2026-03-03T10:00+08:00')
/** The price stays below it. */
const LEVEL = 2200
/**
 * Buys when the 5-day average crosses above the 20-day one, and closes the position when it
 * crosses back below. The language model hands this text over as its answer to the script errand,
 * so it has to run in a backtest as it stands.
 */
const STRATEGY = `//@version=5
strategy("Two lines", overlay=true)
fast = ta.sma(close, 5)
slow = ta.sma(close, 20)
if ta.crossover(fast, slow)
    strategy.entry("L", strategy.long)
if ta.crossunder(fast, slow)
    strategy.close("L")`

/** What is asked during the day. The built-in rules go by the words, and the language model calls the tool. */
interface Errand extends Record<Language, string> {
  /**
   * The tool and its arguments matter only in the test with a language model, where they are the
   * call that the model is told to make.
   */
  tool: string
  args: object
  /** Whether the tool wants to know the words that ask for what it does. */
  isRequest?: true
}

/**
 * Checked with "satisfies" rather than given a type, so that the keys stay known and Ask accepts
 * no other errand. The words and the arguments of an errand must agree: the alert has LEVEL in
 * both languages and in its call.
 */
const ERRANDS = {
  chart: { en: 'How does the chart stand?', 'zh-CN': '图表现在怎么样？', tool: 'calculate_summary', args: {} },
  bars: { en: 'What happened in these bars?', 'zh-CN': '这段怎么样？', tool: 'calculate_summary', args: {} },
  indicator: {
    en: 'Add RSI',
    'zh-CN': '加上 RSI',
    tool: 'set_chart_indicator',
    args: { op: 'open', indicatorId: 'RSI' },
    isRequest: true,
  },
  alert: {
    en: `Tell me when it rises to ${LEVEL}`,
    'zh-CN': `涨到 ${LEVEL} 提醒我`,
    tool: 'create_price_alert',
    args: { instrumentId: 'cn.stock.sse.600519', price: LEVEL },
    isRequest: true,
  },
  script: {
    en: 'Write a strategy that buys when the 5-day average crosses above the 20-day one',
    'zh-CN': '写一个 5 日均线上穿 20 日均线就买入的策略',
    tool: 'write_pine_script',
    args: { code: STRATEGY },
  },
  save: { en: 'Save the strategy', 'zh-CN': '保存这个策略', tool: 'save_script', args: {}, isRequest: true },
  trades: { en: 'How did my strategy trade?', 'zh-CN': '我的策略交易得怎么样？', tool: 'run_backtest', args: {} },
} satisfies Record<string, Errand>

/** Returns the answer. */
type Ask = (errand: keyof typeof ERRANDS) => Promise<Locator>

// No model is set up here, so the answers have to come from the Chinese words alone.
test('Tuesday with the built-in rules', { timeout: DAY_TIMEOUT_MS }, async () => {
  const trader = await openAgent(await OwnStage.open({ timeMs: MORNING_MS }), 'zh-CN')
  await spendDay(trader, (errand) => ask(panelOf(trader), ERRANDS[errand]['zh-CN']))
})

test('Tuesday with a language model, which also hears and sees', { timeout: DAY_TIMEOUT_MS }, async () => {
  // Opened before the stage, whose settings need its address.
  const model = await openModelServer()
  const stage = await OwnStage.open({
    timeMs: MORNING_MS,
    // A microphone that beeps, and needs no permission.
    browserArguments: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'],
    settings: {
      KESTRUNE_MODEL_URL: model.url.href,
      KESTRUNE_MODEL_NAME: 'Oracle',
      KESTRUNE_MODEL_IMAGES: 'Oracle',
      KESTRUNE_MODEL_VOICE: 'Ears',
    },
  })
  const trader = await openAgent(stage, 'en')
  await spendDay(trader, (errand) => {
    // The type is written out because most errands have no isRequest, and without it the field
    // could not be read from all of them.
    const { en: quote, tool, args, isRequest }: Errand = ERRANDS[errand]
    // Two replies are laid out before the question is asked: first the call of the tool, then the
    // closing words. For "save" the call is save_script with the quote "Save the strategy", and
    // for "chart" it is calculate_summary with no arguments.
    model.follow({ calls: [[tool, isRequest ? { quote, ...args } : args]] }, { text: 'Here it is.' })
    return ask(panelOf(trader), quote)
  })
  // The model also tidies what it has heard.
  model.speech = 'um is it rising'
  // The first reply is the tidied question, and the second answers it once it is sent.
  model.follow({ text: 'Is it rising?' }, { text: 'It is.' })
  await askByVoice(trader)
  await askWithPicture(trader)
  // The picture question is the last thing asked, so the last request must carry the image within
  // its messages.
  expect(JSON.stringify(model.asked.at(-1)!.body.messages)).toContain('data:image/')
})

async function openAgent(stage: OwnStage, language: Language): Promise<Trader> {
  const account = await stage.registerAccount()
  const trader = await arrive(stage, { day: 'tuesday', language, device: 'desktop', account })
  await trader.row('agent').click()
  await trader.look('agent')
  return trader
}

/**
 * The same day for both tests, which differ in how askFor gets its answer. Each step expects the
 * agent's panel to be open and leaves it so for the next.
 */
async function spendDay(trader: Trader, askFor: Ask): Promise<void> {
  await askFor('chart')
  await trader.look('chart')
  await askAboutBars(trader, askFor)
  await takeBackIndicator(trader, askFor)
  await takeBackAlert(trader, askFor)
  await takeBackScript(trader, askFor)
}

async function askAboutBars(trader: Trader, askFor: Ask): Promise<void> {
  const { page } = trader
  const panel = panelOf(trader)
  await trader.press('More tools', panel)
  await trader.find('menuitem', 'Choose bars').click()
  const { end } = await visibleBars(page)
  // Both ends count. With 500 as the end, bars 470 to 480 are chosen, which makes 11.
  const [from, to] = [end - 30, end - 20]
  await dragOver(page, from, to)
  // The composer tells how many bars are chosen. The spaces keep 11 from matching within a longer
  // number.
  const chosen = panel.locator('.agent-composer').getByText(/ 11 /)
  await chosen.waitFor()
  const answer = await askFor('bars')
  await trader.press('Sources', answer)
  await trader.look('bars')
  const { high, low } = await extremesOf(page, from, to)
  // The highest and the lowest price of just these bars must be in the answer, which shows that it
  // is about the choice and not the whole chart.
  for (const price of [high, low]) await answer.getByText(price.toFixed(2)).first().waitFor()
}

async function takeBackIndicator(trader: Trader, askFor: Ask): Promise<void> {
  const legend = trader.page.locator('.chart-cell').getByText('RSI 14')
  const answer = await askFor('indicator')
  await legend.waitFor()
  await trader.look('indicator')
  await takeBack(trader, answer)
  // Detached means gone from the page, not merely hidden.
  await legend.waitFor({ state: 'detached' })
}

async function takeBackAlert(trader: Trader, askFor: Ask): Promise<void> {
  const alert = trader.page.locator('.alerts-panel .alert-row', { hasText: String(LEVEL) })
  const answer = await askFor('alert')
  // The agent proposes the alert, and it is set when this button is pressed. Undo appears only
  // after that.
  await trader.press('Set alert', answer)
  await trader.find('button', 'Undo', answer).waitFor()
  await trader.row('alerts').click()
  await alert.waitFor()
  await trader.look('alert')
  await trader.row('agent').click()
  await trader.press('Undo', answer)
  // Taking back an alert asks once more, so takeBack, which expects a single press, doesn't fit
  // here.
  await trader.press('Delete alert', answer)
  await answer.locator('.action-card[data-state="undone"]').waitFor()
  await trader.row('alerts').click()
  // The count below doesn't wait for anything, so the empty list must be on screen before it is
  // taken.
  await trader.see('No alerts on {name}')
  expect(await alert.count()).toBe(0)
  await trader.row('agent').click()
}

/**
 * Follows one script from its text through a backtest and saving to its removal. The question
 * about its trades has to come between saving and undoing, as the tool runs the script that is
 * saved.
 */
async function takeBackScript(trader: Trader, askFor: Ask): Promise<void> {
  const { page } = trader
  const report = page.getByTestId('backtest-report')
  await trader.press('Backtest', await askFor('script'))
  await report.waitFor()
  await trader.look('report')
  const saved = await askFor('save')
  await trader.find('button', 'Undo', saved).waitFor()
  const told = await askFor('trades')
  await trader.look('trades')
  // The service has run the saved script, and the studio the text of the answer.
  const returned = /[+−][\d,.]+%/.exec(await report.innerText())![0]
  await told.getByText(returned).first().waitFor()

  const gallery = page.locator('.script-gallery')
  const showOwnScripts = async () => {
    await trader.choose('strategy', 'Script gallery')
    await trader.find('tab', 'My scripts').click()
  }
  await showOwnScripts()
  // This wait fails when more than one row matches, so it also tells that the script was saved
  // once.
  await gallery.locator('.gallery-row').waitFor()
  await closeWithEscape(gallery)
  // The answer to the saving is still in the conversation, and its Undo works although another
  // question came after it.
  await takeBack(trader, saved)
  await showOwnScripts()
  await trader.see('No scripts yet', gallery)
  await closeWithEscape(gallery)
}

async function askByVoice(trader: Trader): Promise<void> {
  const panel = panelOf(trader)
  await trader.press('Spoken question', panel)
  await untilRecorded(panel)
  await trader.press('Write it down', panel)
  // The field must get the tidied words, not the "um is it rising" that was heard. They are not
  // sent until sendTyped presses the button.
  await expect.poll(() => panel.locator('textarea').inputValue()).toBe('Is it rising?')
  await trader.look('spoken')
  await sendTyped(trader)
}

async function askWithPicture(trader: Trader): Promise<void> {
  const { page } = trader
  const panel = panelOf(trader)
  await trader.press('More tools', panel)
  // Listens before the click that opens the chooser, or the event could be missed.
  const chooser = page.waitForEvent('filechooser')
  await trader.find('menuitem', 'Add images').click()
  await (await chooser).setFiles({ name: 'screen.png', mimeType: 'image/png', buffer: await page.screenshot() })
  // Waits until the picture is attached, so that the question isn't sent without it.
  await panel.getByRole('link', { name: trader.words('Open image {index}') }).waitFor()
  await panel.locator('textarea').fill('What does this show?')
  await sendTyped(trader)
  await trader.look('picture')
}

async function sendTyped(trader: Trader): Promise<void> {
  const answers = answersIn(panelOf(trader))
  // Counted before sending. With 7 answers there already, the new one is number 7 counted from
  // zero, and waiting for it can't be satisfied by an old one.
  const earlier = await answers.count()
  await trader.press('Send', panelOf(trader))
  await answers.nth(earlier).waitFor()
}

async function takeBack(trader: Trader, answer: Locator): Promise<void> {
  await trader.press('Undo', answer)
  await answer.locator('.action-card[data-state="undone"]').waitFor()
}

function panelOf({ page }: Trader): Locator {
  return page.locator('.agent-panel')
}
