import { t } from '#app/i18n/i18n.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { fieldsOf, listOf } from '#packages/core/records/readFields.ts'
import { contentHash, isMissing } from '#packages/core/storage/storedForm.ts'
import { detectScriptKind, readScriptDeclarationTitle } from '#pine/reading/declarationTitle.ts'
import { joinLists } from '#packages/core/storage/madeLists.ts'

/** The stored forms of the saved scripts, and of unsaved texts in the studio. */
interface KeptScripts {
  scripts: unknown
  drafts: readonly unknown[]
}

interface Draft {
  stored: unknown
  code: string
  timeMs: number
}

/**
 * Joins a guest's scripts with an account's by their ids: of two versions of one script, the newer stays. Of the unsaved
 * texts, the newest stays one. The others become scripts.
 */
export function joinGuestScripts(guest: KeptScripts, account: KeptScripts): { scripts: unknown[]; draft: unknown } {
  const scripts = joinLists(listOf(account.scripts), listOf(guest.scripts))
  const savedTexts = new Set(scripts.map((script) => fieldsOf(script)['code']))
  const drafts = [...account.drafts, ...guest.drafts]
  const [newest, ...others] = drafts
    .flatMap((draft) => readUnsaved(draft, savedTexts))
    .toSorted((a, b) => b.timeMs - a.timeMs)
  const left = others.filter(({ code }) => code !== newest!.code)
  return {
    scripts: joinLists(scripts, left.map(toScript)),
    draft: newest?.stored ?? drafts.find((draft) => !isMissing(draft)),
  }
}

function readUnsaved(stored: unknown, savedTexts: ReadonlySet<unknown>): Draft[] {
  const { code, baseline, timestamp } = fieldsOf(stored)
  if (typeof code !== 'string' || code.trim() === '' || code === baseline || savedTexts.has(code)) return []
  return [{ stored, code, timeMs: isFiniteNumber(timestamp) ? timestamp : 0 }]
}

/** The same text gets the same id each time, so that a join which is repeated makes no second script. */
function toScript({ code, timeMs }: Draft) {
  const title = readScriptDeclarationTitle(code) ?? t('scriptStudio.common.unnamedScript')
  const times = { createdAt: timeMs, updatedAt: timeMs }
  return { id: `script_${contentHash(code)}`, title, code, kind: detectScriptKind(code), language: 'pine', ...times }
}
