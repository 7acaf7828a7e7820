// What people ask for every day, and questions and remarks that must change nothing.
import { readFileSync } from 'node:fs'
import { afterAll, expect, test } from 'vitest'
import { answerRequests } from './answerRequests.ts'
import { openWorkspaces, workspaceOf, type WorkspaceName } from './workspaces.testing.ts'

/**
 * Shared by the tests below, except the last one, which opens workspaces with an answerer of its
 * own.
 */
const { services, askIn, talkIn } = await openWorkspaces()
afterAll(() => services.close())

/** What the lists name by its words, as it stands in the workspace. */
const FOUND: readonly [string, string][] = [
  ['view last Friday', 'view 2026-02-27'],
  ['view last 3 months', 'view 2025-12-07 – 2026-03-07'],
  ['view last 1 year', 'view 2025-03-07 – 2026-03-07'],
  ['view in', 'view 2026-02-04 – 2026-03-06'],
  ['view newest', 'view 2026-01-05 – 2026-03-06'],
  ["yesterday's high", '2043.3'],
  ["yesterday's close", '2010.31'],
  ['rises 5%', 'above 2143.8'],
  ['falls 3%', 'below 1980.46'],
  ['replay start last month', 'replay start 2026-02-01'],
  ['replay start', 'replay start 2026-02-04'],
  ['speed faster', 'speed 2'],
  ['undo', 'remove KDJ'],
  ['draw trendLine', 'draw trendLine 2211.69,2099.44'],
  ['draw fibonacci', 'draw fibonacci 2211.69,1972.57'],
]

/** What a request takes for granted is there. */
function givenFor(name: WorkspaceName, wanted: string) {
  // Starts from what the workspace holds and changes as little as the request needs, so that it
  // has something to do.
  const workspace = workspaceOf(services, name)
  const { indicators, userDrawings } = workspace
  // For what isn't hidden this gives an empty object, and the spread then leaves its visibility as
  // it was.
  const hides = (isHidden: boolean) => (isHidden ? { visible: false } : {})
  // A replay is under way if the row wants something of a replay other than its start; otherwise
  // the spread adds nothing. The theme is the opposite of the wanted one: a row with "dark" begins
  // in light, and the others begin in dark. The RSI is hidden just for "add RSI", which also
  // stands for showing it again, and the drawings are hidden when they are to be shown.
  return {
    ...(/replay/.test(wanted) &&
      !/replay start/.test(wanted) && {
        replay: { chartId: 'chart-0', cursorMs: Date.parse('2026-02-02T00:00:00+08:00'), speed: 1 },
      }),
    clientSettings: { theme: wanted.includes('dark') ? ('classic-light' as const) : ('classic-dark' as const) },
    indicators: indicators && {
      ...indicators,
      active: indicators.active.map((one) => ({ ...one, ...hides(one.id === 'RSI' && wanted === 'add RSI') })),
    },
    userDrawings: userDrawings && {
      ...userDrawings,
      drawings: userDrawings.drawings.map((one) => ({ ...one, ...hides(/drawings show/.test(wanted)) })),
    },
  }
}

const rowsOf = (file: string) => {
  // The lists lie beside this module, so the path doesn't depend on where the tests are started.
  const text = readFileSync(new URL(file, import.meta.url), 'utf8')
  // Columns are split by tabs, and empty lines are dropped. The fourth column may be absent.
  return text
    .split('\n')
    .filter(Boolean)
    .map((line) => line.split('\t') as [string, string, string, string?])
}

// The columns are the language, the workspace, the text and the wanted changes.
test.each(rowsOf('everyday.tsv'))('%s, %s: %s', async (language, name, text, wanted = '') => {
  const given = { ...givenFor(name as WorkspaceName, wanted), responseLanguage: language as 'en' }
  // The first entry whose words occur is used, so longer ones must stand before those they
  // contain. "replay start last month" becomes "replay start 2026-02-01"; were "replay start"
  // ahead of it, the words "last month" would remain in the result.
  const found = FOUND.find(([words]) => wanted.includes(words))
  // Both sides are sorted, so the order in which a request makes its changes doesn't count.
  const changes = (found ? wanted.replace(...found) : wanted).split('; ').toSorted()
  // Undoing needs something done before it in the same conversation. KDJ is added first, which is
  // why FOUND turns "undo" into "remove KDJ". This always runs in "plain", whatever workspace the
  // row names.
  if (wanted === 'undo') {
    const talk = talkIn('plain', given)
    await talk.say('Add KDJ')
    expect(await talk.say(text)).toMatchObject({ changes: changes.join() })
    return
  }
  // Alerts can be resumed only if they are paused, so such rows ask for that.
  const turn = await askIn(name as WorkspaceName, { arePaused: wanted.includes('resume') })(text, given)
  // The answer tells why something else was done.
  expect({ changes: turn.changes.toSorted(), told: turn.answer.interpretation }).toEqual({
    changes,
    told: expect.any(String),
  })
})

// Each text is asked in three workspaces, since words that mean nothing in one could fit something
// in another. The second column appears only in the title.
test.each(rowsOf('nothing.tsv'))('in %s, nothing changes%s: %s', async (language, _anywhere, text) => {
  for (const name of ['plain', 'two', 'empty'] as const) {
    const turn = await askIn(name)(text, { responseLanguage: language as 'en' })
    // The name stands on both sides so that a failure shows which workspace it was.
    expect({ name, changes: turn.changes }).toEqual({ name, changes: [] })
  }
})

test('what a refused request offers is done by its button, without another click', async () => {
  const talk = talkIn('plain')
  // Hiding the RSI is understood, but the legend is not, so nothing is done and the understood
  // half is offered as a button.
  const { changes, told, buttons } = await talk.say('Hide the RSI and move the legend')
  const again = await talk.say('Hide the RSI and move the legend')
  // The origin marks the text as a pressed button. Together with waits being false below, this
  // shows that the press itself is enough.
  const pressed = await talk.say(buttons[0]!, { origin: 'follow_up' })
  // It says once in a conversation that no language model is there.
  expect({ changes, told, again: again.told, buttons, pressed: pressed.changes, waits: pressed.waits }).toEqual({
    changes: '',
    told: expect.stringMatching(/"legend"[^]*No language model/),
    again: expect.not.stringContaining('language model'),
    buttons: ['Hide the RSI'],
    pressed: 'hide RSI',
    waits: false,
  })
})

// A button holds a part of the sentence that can be done as it stands. None is offered where the
// unclear part may change the meaning of the rest: "frobnicate the weekly ones" could be about
// some of the alerts that are to be deleted.
test.each([
  ['把MACD删掉再弄个花哨的', ['把MACD删掉']],
  ["hide the grid, it's so noisy", ['hide the grid']],
  ['Frobnicate the volume and add KDJ', ['add KDJ']],
  ['add a shimmering KDJ', []],
  // What is unclear may belong to it, or spare some.
  ['加了布林带也看不懂', []],
  ['Delete all my alerts, frobnicate the weekly ones', []],
])('the buttons below the refused "%s" are whole requests', async (text, buttons) => {
  expect(await talkIn('plain').say(text)).toMatchObject({ changes: '', buttons })
})

// The ban on touching the lines is understood, so the answer must name the other half's unknown
// word.
test('a sentence that forbids one thing and wants another names what was not understood', async () => {
  const { changes, told } = await talkIn('plain').say("Don't touch my lines, go frobnicate the volume")
  expect({ changes, told }).toEqual({ changes: '', told: expect.stringContaining('"frobnicate"') })
})

test.each([
  ['Hide the RSI. How is the MACD?', 'hide RSI'],
  ['把RSI去掉。MACD现在怎么样？', 'remove RSI'],
  // Only the words around it tell that nothing is to go.
  ['描画を全部削除して。トレンドラインは守って', ''],
])('"%s" is a request and a question: %s', async (text, changes) => {
  // Where a change is expected, the answer must also mention DIF, which belongs to the MACD that
  // was asked about. In the last row changes is empty, so the pattern is empty too and fits any
  // text.
  expect(await talkIn('plain').say(text)).toMatchObject({ changes, told: expect.stringMatching(changes && /DIF/) })
})

test('marks of the agent get another look, go together, and stay where they are named', async () => {
  const talk = talkIn('plain')
  const changes: string[] = []
  // The order matters: "it" is the line at 1900 until another is drawn, and "them" is both lines.
  for (const text of [
    'Draw a line at 1900',
    'Make it red',
    'Call it Support',
    'Draw a line at 1950',
    'Delete them',
    'Draw a Fibonacci retracement',
    'Remove all drawings except the Fibonacci',
  ]) {
    changes.push((await talk.say(text)).changes)
  }
  // A new look or name is an erasure followed by a drawing, and the erased mark is described as it
  // looked last. In the last answer the agent's own Fibonacci isn't erased, while the user's
  // drawings go.
  expect(changes).toEqual([
    'draw horizontalLine 1900',
    'erase horizontalLine 1900; draw horizontalLine 1900 #f23645',
    'erase horizontalLine 1900 #f23645; draw horizontalLine 1900 Support #f23645',
    'draw horizontalLine 1950',
    'erase horizontalLine 1900 Support #f23645; erase horizontalLine 1950',
    'draw fibonacci 2211.69,1972.57',
    'drawings remove all',
  ])
})

test.each(['Forget it', '算了', 'やっぱりいい', '됐어'])('"%s" asks for nothing', async (text) => {
  const talk = talkIn('plain')
  await talk.say('Add KDJ')
  // The question comes between, so "Forget it" is about the question, and the KDJ stays.
  await talk.say('What does the KDJ say?')
  expect(await talk.say(text)).toMatchObject({ changes: '', told: 'Nothing has changed.' })
})

test('why two requests are refused is said once', async () => {
  const { told } = await talkIn('plain').say('Alert me at 9000000 and 0.2')
  // Splitting at a phrase that occurs once gives two parts; a repeated reason would give three.
  expect(told.split('An alert can wait for')).toHaveLength(2)
})

test.each([
  ['Add an indicator: KDJ', 'add KDJ'],
  ['移除指标：RSI', 'remove RSI'],
  ['Show an analysis: Dow theory', 'analysis DOW_THEORY'],
])('the button "%s" of an older answer still works', async (button, changes) => {
  // The answerer offers the button on the first turn and hands later turns to answerRequests. So
  // the button can have wording that is set here and not by the code that answers.
  const offering = await openWorkspaces(async (answering) => {
    if (answering.reading.earlierTurns().length > 0) return answerRequests(answering, () => Promise.resolve())
    answering.followUps = [button]
  })
  const talk = offering.talkIn('plain')
  await talk.say('Please')
  expect(await talk.say(button, { origin: 'follow_up' })).toMatchObject({ changes, waits: false })
  // The shared afterAll doesn't know of these services, so they are closed here.
  await offering.services.close()
})
