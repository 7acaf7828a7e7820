import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { GpuAccelerationState } from '#packages/core/desktop/HostBridge.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'

const GPU_CRASH_DISABLE_THRESHOLD = 3
/** A run this long after the last crash shows that the graphics driver works after all. */
export const GPU_HEALTHY_RESET_MS = 300_000

/**
 * Decides whether the windows are drawn by the graphics processor. After three crashes of its driver the next start goes
 * without, until the user switches it on again. Every change takes effect at the next start.
 */
export class GpuAcceleration {
  private readonly path: string

  constructor(userDataDir: string) {
    this.path = join(userDataDir, 'gpu-acceleration-state.json')
  }

  /** A file that is missing or damaged means that acceleration is on. */
  getGpuAccelerationState(): GpuAccelerationState {
    const { crashCount, disabled, disabledBy, updatedAt } = this.readFields()
    return {
      crashCount: isFiniteNumber(crashCount) ? crashCount : 0,
      disabled: disabled === true,
      disabledBy: disabledBy === 'auto' || disabledBy === 'user' ? disabledBy : null,
      updatedAt: typeof updatedAt === 'string' ? updatedAt : '',
    }
  }

  setGpuAccelerationEnabled(isEnabled: boolean): GpuAccelerationState {
    const { crashCount } = this.getGpuAccelerationState()
    return this.writeState({
      crashCount: isEnabled ? 0 : crashCount,
      disabled: !isEnabled,
      disabledBy: isEnabled ? null : 'user',
    })
  }

  recordGpuProcessCrash(): void {
    const state = this.getGpuAccelerationState()
    if (state.disabled) return
    const crashCount = state.crashCount + 1
    const isTooMany = crashCount >= GPU_CRASH_DISABLE_THRESHOLD
    this.writeState({ crashCount, disabled: isTooMany, disabledBy: isTooMany ? 'auto' : state.disabledBy })
  }

  /** Forgets the crashes of a driver that has worked for long enough since. */
  resetCrashCountIfHealthy(now = Date.now()): void {
    const state = this.getGpuAccelerationState()
    const isRecent = now - Date.parse(state.updatedAt) < GPU_HEALTHY_RESET_MS
    if (state.disabled || state.crashCount === 0 || isRecent) return
    this.writeState({ ...state, crashCount: 0 })
  }

  private readFields(): Record<string, unknown> {
    try {
      const fields: unknown = JSON.parse(readFileSync(this.path, 'utf8'))
      return isRecord(fields) ? fields : {}
    } catch {
      return {}
    }
  }

  private writeState(state: Omit<GpuAccelerationState, 'updatedAt'>): GpuAccelerationState {
    const next = { ...state, updatedAt: new Date().toISOString() }
    try {
      writeFileSync(this.path, JSON.stringify(next, null, 2))
    } catch {
      // The next start then goes by what the file last held.
    }
    return next
  }
}
