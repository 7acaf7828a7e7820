// How a question names the script that it is about.
import { plainMentionLabel } from '#agent/asking/entry/askedObjects.ts'
import { scriptSourceFits } from '#agent/asking/data/fitEntryData.ts'
import { t } from '#app/i18n/i18n.ts'
import { clipEntryText, normalizeEntryCount } from '#packages/core/agent/entryChecks.ts'
import type { EntryData, Mention, ScriptError } from '#packages/core/agent/TurnRequest.ts'
import { sha256Hex } from '#packages/core/math/sha256Hex.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import type { ScriptKind } from '#packages/core/wire/scriptSync.ts'
import type { SavedScript } from '#scripts/library/SavedScript.ts'
import type { ScriptFields } from '#scripts/library/store/ScriptState.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { detectScriptKind, readScriptDeclarationTitle } from '#pine/reading/declarationTitle.ts'

const SCRIPT_ID = /^[\w.:-]{1,128}$/
const CODE_HASH_LENGTH = 16
const MAX = { titleLength: 80, lines: 100_000, errors: 5, messageLength: 200 }

interface AskedScript {
  cloudId: string | null
  localId: string | null
  title: string
  kind: ScriptKind
  /** The studio's text differs from the saved script. */
  dirty: boolean
  source: string
}

/** What the studio knows of the script that is asked about. */
export interface AskScriptHandle {
  /** As the question calls it. */
  label: string
  /** Only of a saved script that the studio has not changed, since the agent would read the saved text. */
  mentions: Mention[]
  unsaved: boolean
  /** The label is the script's own name. */
  named: boolean
  entry: AskedScript
}

export interface ScriptRef {
  /** "cloud:", "local:" or "code:", and what identifies the script there. */
  ref: string
  cloudId?: string
  title?: string
  kind: ScriptKind
  saved: boolean
  dirty: boolean
  sourceSha256: string
  lines: number
  source?: string
}

/** The script in the studio's editor. */
export function studioScriptHandle(): AskScriptHandle {
  return resolveAskScriptRef(useScriptStore.getState(), t('askAi.value.thisScript'))
}

export function resolveAskScriptRef(
  {
    currentScriptId,
    savedScripts,
    currentCode,
  }: Pick<ScriptFields, 'currentScriptId' | 'currentCode'> & { savedScripts: readonly SavedScript[] },
  fallbackLabel: string,
): AskScriptHandle {
  const source = currentCode
  const saved = savedScripts.find(({ id }) => id === currentScriptId)
  const dirty = saved !== undefined && saved.code !== source
  const declaredTitle = readScriptDeclarationTitle(source) ?? ''
  const name = plainMentionLabel(saved?.title ?? '') || plainMentionLabel(declaredTitle)
  const cloudId = saved?.cloudId ?? null
  const mentions: Mention[] = cloudId && name && !dirty ? [{ kind: 'script', id: cloudId, name }] : []
  return {
    label: name || plainMentionLabel(fallbackLabel),
    mentions,
    unsaved: mentions.length === 0,
    named: name !== '',
    entry: {
      cloudId,
      localId: saved?.id ?? currentScriptId,
      title: saved?.title || declaredTitle || name,
      kind: saved?.kind ?? detectScriptKind(source),
      dirty,
      source,
    },
  }
}

/** An unchanged script that the service has travels by its id alone, unless the policy asks for the text. */
export function buildScriptRef(
  { cloudId, localId, kind, source, ...script }: AskedScript,
  policy: 'always' | 'auto' = 'auto',
): ScriptRef {
  const saved = isScriptId(cloudId)
  const dirty = saved && script.dirty
  const sourceSha256 = sha256Hex(source)
  const isSent = (policy === 'always' || !saved || dirty) && source !== '' && scriptSourceFits(source)
  return withoutUndefined({
    ref: saved
      ? `cloud:${cloudId}`
      : isScriptId(localId)
        ? `local:${localId}`
        : `code:${sourceSha256.slice(0, CODE_HASH_LENGTH)}`,
    cloudId: saved ? cloudId : undefined,
    title: clipEntryText(script.title, MAX.titleLength) || undefined,
    kind,
    saved,
    dirty,
    sourceSha256,
    lines: Math.min(MAX.lines, source.split('\n').length),
    source: isSent ? source : undefined,
  })
}

/** Null when there is nothing that could be mended. */
export function buildScriptErrorEntry({
  script,
  errors,
}: {
  script: AskedScript
  errors: readonly ScriptError[]
}): EntryData | null {
  const ref = buildScriptRef(script, 'always')
  const told = errors
    .map(({ line, column, message }) =>
      withoutUndefined({
        line: normalizeEntryCount(line) || undefined,
        column: normalizeEntryCount(column) || undefined,
        message: clipEntryText(message, MAX.messageLength),
      }),
    )
    .filter(({ message }) => message)
    .slice(0, MAX.errors)
  return ref.source && told.length > 0 ? { kind: 'script', script: ref, errors: told } : null
}

function isScriptId(id: string | null): id is string {
  return id !== null && SCRIPT_ID.test(id)
}
