// On a Mac the program replaces its own bundle. It can't do that while it runs, so a script waits for its end, moves the
// new bundle in, and starts it. Whatever fails, the old bundle is back in its place and runs.
import { spawn } from 'node:child_process'
import { accessSync, constants, existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import type { MainLocale } from '#src/main/language/MainLocale.ts'

const HELPER_PATH = '/usr/bin:/bin:/usr/sbin:/sbin'
const BUNDLE_PATTERN = /\.app$/i
const VERSION_PATTERN = /^\d+\.\d+\.\d+/
const SCRIPT_NAME = 'install-update.sh'

export interface SelfUpdateContext {
  /** The running bundle. */
  appPath: string
  zipPath: string
  expectedVersion: string
  workDir: string
  /** The program's process, whose end the script awaits. */
  parentPid: number
  logPath: string
}

interface Preflight {
  appBundlePath: string
  zipPath: string
  expectedVersion: string
}

type PreflightResult = { ok: true } | { ok: false; reason: string }

/** Returns nothing for a program that runs from anything but a bundle. */
export function resolveAppBundlePath(executablePath: string): string | undefined {
  const binaries = dirname(executablePath)
  const contents = dirname(binaries)
  const bundle = dirname(contents)
  const isBundle = basename(binaries) === 'MacOS' && basename(contents) === 'Contents' && BUNDLE_PATTERN.test(bundle)
  return isBundle ? bundle : undefined
}

export function preflightSelfUpdate(
  { appBundlePath, zipPath, expectedVersion: version }: Preflight,
  mt: MainLocale['mt'],
): PreflightResult {
  const refuse = (reason: string): PreflightResult => ({ ok: false, reason })
  const dir = dirname(appBundlePath)
  if (!VERSION_PATTERN.test(version)) return refuse(mt('updater.preflightBadVersion', { version }))
  if (!existsSync(zipPath)) return refuse(mt('updater.preflightZipMissing', { path: zipPath }))
  if (!BUNDLE_PATTERN.test(appBundlePath)) return refuse(mt('updater.preflightNotAppBundle', { path: appBundlePath }))
  if (!isWritableDir(dir)) return refuse(mt('updater.preflightDirNotWritable', { dir }))
  return { ok: true }
}

export interface SelfUpdateInstaller {
  pid: number
  scriptPath: string
  /** Ends the script, which still waits for the program's end. */
  cancel: () => void
}

/** The script goes on by itself. It throws when the script can't be written or started. */
export function spawnSelfUpdateInstaller(context: SelfUpdateContext): SelfUpdateInstaller {
  mkdirSync(context.workDir, { recursive: true })
  const scriptPath = join(context.workDir, SCRIPT_NAME)
  writeFileSync(scriptPath, buildSelfUpdateScript(context), { mode: 0o700 })
  const env = { ...process.env, PATH: HELPER_PATH }
  const helper = spawn('/bin/bash', [scriptPath], { detached: true, stdio: 'ignore', env })
  // Without a listener, a late failure would end the program.
  helper.on('error', () => {})
  helper.unref()
  if (!helper.pid) throw new Error('bash did not start')
  return { pid: helper.pid, scriptPath, cancel: () => void helper.kill() }
}

/**
 * The system's bash is of version 3.2, which takes a character of several bytes for a part of the variable's name before
 * it. So every variable within a message stands in braces.
 */
export function buildSelfUpdateScript(context: SelfUpdateContext): string {
  const { appPath, zipPath, expectedVersion, workDir, parentPid, logPath } = context
  return `#!/bin/bash
# Written by the program, which it updates. Running it by hand is risky.
set -u
APP=${shellEscape(appPath)}
ZIP=${shellEscape(zipPath)}
VERSION=${shellEscape(expectedVersion)}
STAGE=${shellEscape(join(workDir, 'stage'))}
BACKUP=${shellEscape(join(workDir, 'backup.app'))}
LOG=${shellEscape(logPath)}
PARENT=${Math.trunc(parentPid)}

log() { echo "$(date -u +%Y-%m-%dT%H:%M:%SZ) [$1] $2" >> "$LOG"; }
fail() {
  log ERROR "$1"
  if [ -e "$BACKUP" ] && [ ! -e "$APP" ]; then
    mv "$BACKUP" "$APP" && log INFO "已回滚旧版本"
  fi
  [ -e "$APP" ] && open "$APP"
  exit 1
}

log INFO "助手启动 pid=$$，等待主进程 \${PARENT} 退出（最多 60s）"
for _ in $(seq 120); do
  kill -0 "$PARENT" 2>/dev/null || break
  sleep 0.5
done
kill -0 "$PARENT" 2>/dev/null && fail "主进程 60s 内未退出，放弃本次安装"

{ rm -rf "$STAGE" && mkdir -p "$STAGE"; } || fail "无法创建解包目录"
ditto -x -k "$ZIP" "$STAGE" >> "$LOG" 2>&1 || fail "解压更新包失败"
NEW=""
for entry in "$STAGE"/*.app; do
  if [ -d "$entry" ]; then NEW="$entry"; break; fi
done
[ -n "$NEW" ] || fail "更新包中未找到 .app"
FOUND="$(/usr/libexec/PlistBuddy -c 'Print :CFBundleShortVersionString' "$NEW/Contents/Info.plist" 2>> "$LOG" | tr -d '[:space:]')"
[ "$FOUND" = "$VERSION" ] || fail "更新包版本不匹配: \${FOUND} != \${VERSION}"
codesign --verify --deep --strict "$NEW" >> "$LOG" 2>&1 || fail "更新包 codesign 校验失败"

# A backup of an earlier run is all there is of the program when its place is empty.
[ -e "$APP" ] && rm -rf "$BACKUP"
mv "$APP" "$BACKUP" || fail "无法移动当前应用（安装目录不可写？请前往官网手动下载）"
if ! mv "$NEW" "$APP"; then
  mv "$BACKUP" "$APP"
  fail "换入新版本失败，已回滚"
fi
xattr -cr "$APP" >> "$LOG" 2>&1 || true
log INFO "已换入 \${VERSION}，重新拉起"
open "$APP" || fail "重新拉起失败（可手动打开应用）"
sleep 8
rm -rf "$BACKUP" "$STAGE"
log INFO "安装完成，已清理备份"
exit 0
`
}

export function shellEscape(value: string): string {
  return `'${value.replaceAll("'", `'\\''`)}'`
}

function isWritableDir(path: string): boolean {
  try {
    accessSync(path, constants.W_OK)
    return true
  } catch {
    return false
  }
}
