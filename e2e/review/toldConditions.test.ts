/*
 * Takes one canvas through the condition editor: its source, a sentence turned into conditions,
 * the conditions, their grouping, the figure picker and the gate. Each part is a walk over
 * labelled actions that run on the page as the part before left it, so the parts can't be
 * reordered or run alone. The helpers that type, choose and undo come with the editor from
 * openToldEditor.
 */
import { test } from 'vitest'
import { openToldEditor } from './openToldEditor.ts'

test('conditions that are changed again, refused and taken back tell what is written down of them', async () => {
  const editor = await openToldEditor('e2e/review/toldConditions.txt')
  const { page, press, walk, panel, dialog, blockOf, button, field, choose, item, undo, enter } = editor
  // Pressed ahead of the walk, because the Sector field that its first entry fills belongs to this
  // kind of source.
  await press('source', button('One sector'))
  // Typing "ban" and confirming it are separate entries, so the state in between gets a label of
  // its own.
  await walk('source', {
    'no such sector': () => enter('Sector', 'qqq'),
    'corrected in part': () => field('Sector').fill('ban'),
    'the sector': () => page.keyboard.press('Enter'),
    'several like it': () => enter('Sector', 'co'),
    'one of them': () => panel.locator('.canvas-pills button').last().click(),
    'whole market': () => button('Whole market').click(),
  })

  await blockOf('02 Filter').click()
  const sentence = field('Which stocks?')
  // "asked again" merely clicks, so it relies on the sentence still being in the field after
  // Discard. The walk ends with undo, so that the conditions just added don't stay for the parts
  // below.
  await walk('sentence', {
    asked: async () => {
      await sentence.fill('turnover rate above 3% and close above its 20-day average')
      await button('Find conditions').click()
    },
    'not taken': () => button('Discard').click(),
    'asked again': () => button('Find conditions').click(),
    'taken in addition': () => button('Add to the others').click(),
    'taken back': undo,
  })

  await panel.locator('.canvas-panel__foot button').last().click()
  // Fields are named after their figure, not their place. Which of them exist depends on what the
  // figure is compared with: the rank is entered before the switch to percentile, and the number
  // of bars after Last price is compared with its own past. After "x" the field is just left,
  // without typing a number.
  await walk('conditions', {
    'the last places': () => choose('Whether Turnover rate counts from the first or the last', 'last'),
    'more of them': () => enter('Rank of Turnover rate', '250'),
    'of the industry': () => field('Among which stocks Turnover rate is ranked').selectOption({ index: 1 }),
    percentile: () => choose('What Turnover rate is compared with', 'percentile'),
    'another figure': () => field('What Last price is compared with').selectOption({ index: 1 }),
    'a third one': () => field('The figure that Last price is compared with').selectOption({ index: 2 }),
    multiplied: () => field('Multiply or add to what Last price is compared with').click(),
    'by a number': () => enter('Multiplier for Last price', '1.05'),
    'and more': () => enter('Amount added for Last price', '-2'),
    'its own past': () => field('What Last price is compared with').selectOption({ index: 3 }),
    'no number': () => field('Number of bars for Last price').fill('x'),
    'the number before': () => field('Number of bars for Last price').blur(),
    'too large a number': () => enter('Number of bars for Last price', '99999'),
    // The three choices that follow are made without opening the menu again, so it has to stay
    // open between them; Escape after the walk closes it.
    timeframes: () => panel.getByLabel(/^Timeframes of Last price/).click(),
    'two of them': () => item('Weekly').click(),
    'in one of them': () => item('in at least 1').click(),
    'in all of them': () => item('in all of them').click(),
  })
  await page.keyboard.press('Escape')
  // The number of conditions is entered after "at least" has been chosen. "Turn on" is looked up
  // without a place, and as Playwright accepts just one match for a click, exactly one condition
  // may be off by then.
  await walk('groups', {
    'at least two': () => choose('How the conditions combine', 'at least'),
    'at least three': () => enter('How many conditions must hold', '3'),
    'one turned off': () => panel.getByRole('button', { name: 'Turn off' }).nth(1).click(),
    'turned on': () => panel.getByRole('button', { name: 'Turn on' }).click(),
    'moved down': async () => {
      // The key press goes to the focused element, so the grip must have the focus for the
      // condition to move.
      await panel.locator('.condition__grip').first().focus()
      await page.keyboard.press('Alt+ArrowDown')
    },
    'the second removed': () =>
      panel
        .getByRole('button', { name: /^Remove / })
        .nth(1)
        .click(),
    more: () => panel.getByRole('button', { name: 'More', exact: true }).click(),
    group: () => item('Add group').click(),
    // Leaves the picker open for the next walk, which starts by typing into its search.
    picker: () => button('Add condition').click(),
  })
  await walk('picker', {
    'a word': () => dialog.getByLabel('Search the figures').fill('average'),
    'no such figure': () => dialog.getByLabel('Search the figures').fill('qqq'),
    'all again': () => dialog.getByLabel('Search the figures').fill(''),
    'my stocks': () => dialog.getByRole('button', { name: 'My stocks' }).click(),
    // The entry after this one clicks a button called "Held by me", so the first figure under My
    // stocks has to be that one.
    picked: () => dialog.locator('.field-picker__field').first().click(),
    'its neighbours': () => button('Held by me').click(),
    'one of them': () => dialog.locator('.field-picker__field').nth(2).click(),
  })
  const gate = panel.locator('.condition-gate')
  // The button is looked up within the gate, since the panel has another of that name, but the
  // picker it opens is looked up as a dialog. Index 0 takes the first figure listed and 1 the
  // second.
  const addToGate = async (index: number) => {
    await gate.getByRole('button', { name: 'Add condition' }).click()
    await dialog.locator('.field-picker__field').nth(index).click()
  }
  await walk('gate', {
    // The gate is opened by its head first; its button for adding is used from the next entry on.
    opened: () => gate.locator('.condition-gate__head').click(),
    'a condition': () => addToGate(0),
    'a second one': () => addToGate(1),
    'which is removed': () =>
      gate
        .getByRole('button', { name: /^Remove / })
        .last()
        .click(),
  })
})
