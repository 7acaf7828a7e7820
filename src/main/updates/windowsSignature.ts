// Whether a downloaded installer for Windows was signed by the program's maker. Only the system can tell, so a script of
// PowerShell asks it.
import { execFile } from 'node:child_process'
import { win32 } from 'node:path'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'

export const SIGNATURE_INVALID_CODE = 'ERR_UPDATER_INVALID_SIGNATURE'
/**
 * The error carries it, so that a caller can tell a missing verdict from a rejection without
 * knowing the class.
 */
export const SIGNATURE_UNVERIFIABLE_CODE = 'ERR_UPDATER_SIGNATURE_UNVERIFIABLE'
/**
 * One attempt more than there are pauses: three probes of up to 20 seconds and 11 seconds of
 * pauses make about 71 seconds at worst.
 */
const RETRY_DELAYS_MS = [3000, 8000]
const PROBE_TIMEOUT_MS = 20_000
const MAX_PROBE_OUTPUT_BYTES = 1024 * 1024
const MAX_QUOTED_STDERR_LENGTH = 500
const MAX_QUOTED_OUTPUT_LENGTH = 200

/** The numbers that the system gives them. The others all mean that the signature doesn't hold. */
const SignatureStatus = { valid: 0, unknownError: 1 }

/** The installer's path arrives in the environment, where no character of it can become a command. */
const PROBE_SCRIPT = [
  `$ErrorActionPreference = 'Stop'`,
  '$signature = Get-AuthenticodeSignature -LiteralPath $env:KS_UPDATE_FILE',
  '$certificate = $signature.SignerCertificate',
  '$record = [ordered]@{',
  'status = [int]$signature.Status; message = [string]$signature.StatusMessage; path = [string]$signature.Path;',
  `subject = if ($certificate) { [string]$certificate.Subject } else { '' };`,
  `thumbprint = if ($certificate) { [string]$certificate.Thumbprint } else { '' } }`,
  '$json = ConvertTo-Json -InputObject $record -Compress',
  '[Convert]::ToBase64String([Text.Encoding]::UTF8.GetBytes($json))',
].join('\n')

export interface SignatureProbe {
  status: number
  message: string
  path: string
  subject: string
  thumbprint: string
}

/**
 * `transient` is worth another attempt, `invalid` ends the verification at once.
 */
type Verdict = { kind: 'valid' } | { kind: 'invalid' | 'transient'; reason: string }

interface Surroundings {
  runProbe: (file: string) => Promise<string>
  sleep: (delayMs: number) => Promise<unknown>
  logger: { info: (text: string) => void; warn: (text: string) => void }
}

export class SignatureUnverifiableError extends Error {
  override readonly name = 'SignatureUnverifiableError'
  readonly code = SIGNATURE_UNVERIFIABLE_CODE

  constructor(reason: string) {
    super(`Cannot verify the update installer signature: ${reason}`)
  }
}

/** Resolves with the reason for which an installer is rejected, or with undefined for a good one. */
export async function verifyWindowsUpdateSignature(
  publisherNames: readonly string[],
  file: string,
  { runProbe, sleep, logger }: Surroundings,
): Promise<string | undefined> {
  const attempts = RETRY_DELAYS_MS.length + 1
  let reason = ''
  for (let attempt = 1; attempt <= attempts; attempt++) {
    try {
      // A probe that can't start, times out or prints something unreadable throws, and is retried
      // like a transient status.
      const probe = parseProbeOutput(await runProbe(file))
      const verdict = evaluateProbe(probe, publisherNames, file)
      if (verdict.kind === 'valid') {
        logger.info(`安装包签名校验通过（第 ${attempt} 次）：${probe.subject}`)
        return undefined
      }
      if (verdict.kind === 'invalid') {
        logger.warn(`安装包签名校验未通过，拒绝安装：${verdict.reason}`)
        return verdict.reason
      }
      ;({ reason } = verdict)
    } catch (failure) {
      reason = messageOf(failure)
    }
    logger.warn(`安装包签名暂时无法校验（第 ${attempt}/${attempts} 次）：${reason}`)
    // After attempts 1 and 2 this is 3000 and 8000; after the third it is undefined, and the loop
    // ends without a pause.
    const delayMs = RETRY_DELAYS_MS[attempt - 1]
    if (delayMs !== undefined) await sleep(delayMs)
  }
  // Without a verdict the installer is not accepted: this throws with the reason of the last
  // attempt.
  throw new SignatureUnverifiableError(reason)
}

/** Reads the last line. PowerShell may have printed warnings before it. */
export function parseProbeOutput(output: string): SignatureProbe {
  // Splitting gives at least one piece, even for empty output, which then fails the pattern below.
  const line = output.trim().split('\n').at(-1)!.trim()
  if (!/^[A-Za-z0-9+/=]+$/.test(line)) {
    throw new Error(`unexpected signature probe output: ${output.slice(0, MAX_QUOTED_OUTPUT_LENGTH)}`)
  }
  const record = fieldsOf(parseJson(Buffer.from(line, 'base64').toString()))
  const textOf = (field: string) => (typeof record[field] === 'string' ? record[field] : '')
  const { status } = record
  if (typeof status !== 'number' || !Number.isInteger(status)) throw new Error('signature probe output has no status')
  return {
    status,
    message: textOf('message'),
    path: textOf('path'),
    subject: textOf('subject'),
    thumbprint: textOf('thumbprint'),
  }
}

/**
 * Nothing but status 0 with the same path and a matching subject ends in `valid`. Status 1 alone
 * is transient, and each other number or mismatch rejects the installer.
 */
export function evaluateProbe(probe: SignatureProbe, publisherNames: readonly string[], file: string): Verdict {
  const { status, message, path, subject, thumbprint } = probe
  const summary = `status=${status} message=${message} subject=${subject} thumbprint=${thumbprint}`
  if (status === SignatureStatus.unknownError) {
    return { kind: 'transient', reason: `signature status UnknownError (${summary})` }
  }
  const invalid = (reason: string): Verdict => ({ kind: 'invalid', reason })
  if (status !== SignatureStatus.valid) return invalid(`installer signature is not valid (${summary})`)
  // Windows ignores case in paths, and the system may write the path differently:
  // `C:/Temp/Setup.exe` and `c:\temp\SETUP.EXE` both become `c:\temp\setup.exe`.
  const normalized = (name: string) => win32.normalize(name).toLowerCase()
  if (!path || normalized(path) !== normalized(file)) {
    return invalid(`verified path ${path || '(empty)'} differs from ${file}`)
  }
  if (subject && publisherMatches(subject, publisherNames)) return { kind: 'valid' }
  const names = publisherNames.join(' | ')
  return invalid(`installer signed with incorrect certificate (publisherNames: ${names}; ${summary})`)
}

/** An expected name is a common name, or a list of attributes that the certificate must all have. */
export function publisherMatches(subject: string, publisherNames: readonly string[]): boolean {
  const attributes = parseDn(subject)
  return publisherNames.some((name) => {
    const expected = parseDn(name)
    // A name without an equals sign yields no attributes and is compared whole with the common
    // name, so `Acme, Ltd` works unquoted here.
    if (expected.size === 0) return attributes.get('CN') === name
    // For `CN=Acme Ltd, C=CN` both must be equal, with their case; further attributes of the
    // certificate are ignored.
    return [...expected].every(([type, value]) => attributes.get(type) === value)
  })
}

/** Reads a distinguished name such as `CN="Acme, Ltd", C=CN` into its attributes. */
export function parseDn(text: string): Map<string, string> {
  const attributes = new Map<string, string>()
  // While this is undefined, the token being read is the attribute's type; after the equals sign
  // it is the value.
  let type: string | undefined
  let token = ''
  /** Blanks that count only when more of the same token follows. */
  let blanks = ''
  const append = (characters: string) => {
    // Blanks before the first character are dropped, those between two pieces are put back.
    token += (token && blanks) + characters
    blanks = ''
  }
  const endAttribute = () => {
    // A token that met no equals sign has no type and is dropped, as `none` is in `C=CN+none`.
    if (type) attributes.set(type, token)
    type = undefined
    token = blanks = ''
  }

  for (let index = 0; index < text.length; index++) {
    const character = text[index]!
    if (character === '"') {
      const end = text.indexOf('"', index + 1)
      const closing = end < 0 ? text.length : end
      append(text.slice(index + 1, closing))
      index = closing
    } else if (character === '\\') {
      // Two hexadecimal digits stand for one character, as `\2C` for a comma. Otherwise the next
      // character is taken as it is, so `\"` opens no quote.
      const code = /^[0-9a-f]{2}/i.exec(text.slice(index + 1))?.[0]
      append(code ? String.fromCharCode(parseInt(code, 16)) : (text[index + 1] ?? ''))
      index += code ? 2 : 1
    } else if (character === '=' && type === undefined) {
      // A further equals sign in the value is an ordinary character: `O=a=b` gives `a=b`.
      type = token
      token = blanks = ''
    } else if (',;+'.includes(character)) endAttribute()
    else if (character === ' ') blanks += character
    else append(character)
  }
  // The last attribute has no separator after it.
  endAttribute()
  return attributes
}

/** Asks the system's own PowerShell, or the one on the search path where that is missing. */
export async function runProbeDefault(file: string, candidates = powerShellCandidates()): Promise<string> {
  let missing: unknown = new Error('powershell.exe not found')
  for (const executable of candidates) {
    try {
      return await runProbeWith(executable, file)
    } catch (failure) {
      // Just a missing program leads to the next candidate; a timeout or a failing script goes to
      // the caller, who may retry.
      if (fieldsOf(failure)['code'] !== 'ENOENT') throw failure
      missing = failure
    }
  }
  throw missing
}

export function runProbeWith(executable: string, file: string): Promise<string> {
  const args = ['-NoProfile', '-NonInteractive', '-InputFormat', 'None', '-Command', PROBE_SCRIPT]
  const options = {
    env: probeEnv(file),
    timeout: PROBE_TIMEOUT_MS,
    maxBuffer: MAX_PROBE_OUTPUT_BYTES,
    windowsHide: true,
  }
  return new Promise((resolve, reject) => {
    execFile(executable, args, options, (failure, output, errorOutput) => {
      if (!failure) return resolve(output)
      const told = errorOutput.trim().slice(0, MAX_QUOTED_STDERR_LENGTH)
      const message = failure.message + (told && ` | stderr: ${told}`)
      // The code is copied because `runProbeDefault` looks for `ENOENT` on this new error.
      reject(Object.assign(new Error(message, { cause: failure }), { code: failure.code }))
    })
  })
}

function powerShellCandidates({ env } = process): string[] {
  const root = env['SystemRoot'] ?? env['SYSTEMROOT'] ?? env['windir'] ?? env['WINDIR'] ?? 'C:\\Windows'
  // The full path comes first, so a program of the same name elsewhere on the search path isn't
  // preferred.
  return [win32.join(root, 'System32', 'WindowsPowerShell', 'v1.0', 'powershell.exe'), 'powershell.exe']
}

/** Modules of another PowerShell would be found first, and fail to load in this one. */
function probeEnv(file: string): NodeJS.ProcessEnv {
  // Names of variables have no case on Windows, but they do in the plain object made here, so the
  // comparison lowers them.
  const own = Object.entries(process.env).filter(([name]) => name.toLowerCase() !== 'psmodulepath')
  // Set last, so that it wins over an inherited variable of that name.
  return { ...Object.fromEntries(own), KS_UPDATE_FILE: file }
}
