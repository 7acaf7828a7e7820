import { roundTo } from '#packages/core/math/roundTo.ts'
import { isSameStoredValue } from '#packages/core/records/isSameStoredValue.ts'

const STEPPER = '[role="group"]:has(> output)'
const CONTROLS =
  STEPPER +
  ', [role="switch"], [role="radiogroup"], select, input:is([type="range"], [type="number"], [inputmode="numeric"], [inputmode="decimal"])'
const STEP_DECIMALS = 3

/** How to look at a control of any kind and to use it, with its values as texts. */
interface Use {
  shown: () => string
  /** What can be chosen in place of what is shown. */
  others: string[]
  choose: (value: string) => unknown
}

/**
 * Uses every switch, choice, list, stepper and number field of some settings once, and takes each change back. Returns the names
 * of those that change nothing, don't show what was chosen, can't go back, or change what another one changes too.
 * `readSettings` gives what they may change, as one flat record.
 */
export async function findMiswiredControls(root: ParentNode, readSettings: () => object): Promise<string[]> {
  const faults: string[] = []
  const owned = new Set<string>()
  // A change may put other controls away for a while, so each is looked up anew.
  const controlAt = (index: number) => root.querySelectorAll<HTMLElement>(CONTROLS)[index]
  await rendered()
  for (let index = 0; controlAt(index); index++) {
    const control = controlAt(index)!
    const { shown, others, choose } = useOf(control)
    const [valueBefore, settingsBefore] = [shown(), readSettings()]
    const changed = new Set<string>()
    let showsChoices = true
    for (const value of others) {
      await choose(value)
      await rendered()
      showsChoices &&= shown() === value
      for (const field of differingFields(settingsBefore, readSettings())) changed.add(field)
    }
    await choose(valueBefore)
    await rendered()
    const isBack = differingFields(settingsBefore, readSettings()).length === 0
    // A choice such as a preset may set at once what other controls set singly.
    const isShared = control.role !== 'radiogroup' && [...changed].some((field) => owned.has(field))
    if (control.role !== 'radiogroup') changed.forEach((field) => owned.add(field))
    if (changed.size === 0 || isShared || !showsChoices || !isBack) faults.push(control.ariaLabel ?? '')
  }
  return faults
}

function useOf(control: HTMLElement): Use {
  if (control.matches(STEPPER)) return useOfStepper(control)
  if (control.role === 'radiogroup') {
    const options = [...control.querySelectorAll<HTMLElement>('[role="radio"]')]
    const shown = () => String(options.findIndex(({ ariaChecked }) => ariaChecked === 'true'))
    const others = options.map((_, index) => String(index)).filter((index) => index !== shown())
    return { shown, others, choose: (index) => options[Number(index)]!.click() }
  }
  if (control instanceof HTMLSelectElement) {
    const others = [...control.options].map(({ value }) => value).filter((value) => value !== control.value)
    return { shown: () => control.value, others, choose: (value) => enter(control, value) }
  }
  const input = control as HTMLInputElement
  if (input.type === 'checkbox') {
    return { shown: () => String(input.checked), others: [String(!input.checked)], choose: () => input.click() }
  }
  if (input.role === 'spinbutton' && input.value) return useOfNumberField(input)
  const step = Number(input.step) || 1
  const isAtEnd = input.max !== '' && Number(input.value) + step > Number(input.max)
  const other = roundTo(Number(input.value) + (isAtEnd ? -step : step), STEP_DECIMALS)
  return { shown: () => input.value, others: [String(other)], choose: (value) => enter(input, value) }
}

/** One step away from its value, and back. */
function useOfStepper(stepper: HTMLElement): Use {
  const output = stepper.querySelector('output')!
  const [less, more] = stepper.querySelectorAll('button')
  const first = Number.parseFloat(output.textContent)
  const [away, back] = more!.disabled ? [less!, more!] : [more!, less!]
  const shown = () => String(Math.sign(Number.parseFloat(output.textContent) - first))
  return { shown, others: [away === more ? '1' : '-1'], choose: (value) => (value === '0' ? back : away).click() }
}

/** One arrow key away from its value, and back. */
function useOfNumberField(input: HTMLInputElement): Use {
  const first = Number(input.value)
  const [away, back] = input.value === input.ariaValueMax ? ['ArrowDown', 'ArrowUp'] : ['ArrowUp', 'ArrowDown']
  return {
    shown: () => String(Math.sign(Number(input.value) - first)),
    others: [away === 'ArrowUp' ? '1' : '-1'],
    async choose(value) {
      input.dispatchEvent(new KeyboardEvent('keydown', { key: value === '0' ? back : away, bubbles: true }))
      await leave(input)
    },
  }
}

/** Enters a value, and leaves the field. React notices only a value that has gone past its own property. */
async function enter(field: HTMLInputElement | HTMLSelectElement, value: string): Promise<void> {
  Reflect.set(Object.getPrototypeOf(field) as object, 'value', value, field)
  field.dispatchEvent(new Event(field instanceof HTMLSelectElement ? 'change' : 'input', { bubbles: true }))
  await leave(field)
}

async function leave(field: HTMLElement): Promise<void> {
  await rendered()
  field.dispatchEvent(new FocusEvent('focusout', { bubbles: true }))
}

function rendered(): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve))
}

function differingFields(before: object, after: object): string[] {
  const [first, second] = [new Map(Object.entries(before)), new Map(Object.entries(after))]
  return [...new Set([...first.keys(), ...second.keys()])].filter(
    (field) => !isSameStoredValue(first.get(field), second.get(field)),
  )
}
