import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'

const SIZE_BYTES = 32 * 2 ** 20

/**
 * A real file system that a journey can fill, until its test ends. It is mounted in a namespace of its own, which needs
 * Linux but no special rights, and leaves nothing behind. Only a process started through `launcher` sees it.
 */
export class SmallDisk {
  private constructor(
    readonly folder: string,
    private readonly holderId: number,
  ) {}

  static async mount(): Promise<SmallDisk> {
    const folder = mkdtempSync(join(tmpdir(), 'kestrune-disk-'))
    // The namespace lives as long as `cat`, which ends with this process at the latest.
    const script = `mount -t tmpfs -o size=${SIZE_BYTES} disk "$0" && echo mounted && exec cat`
    const holder = spawn('unshare', ['--user', '--map-root-user', '--mount', 'sh', '-c', script, folder], {
      stdio: ['pipe', 'pipe', 'inherit'],
    })
    onTestFinished(() => {
      holder.stdin.end()
      rmSync(folder, { recursive: true })
    })
    await Promise.race([once(holder.stdout, 'data'), once(holder, 'exit')])
    if (holder.exitCode !== null) throw new Error('This machine does not allow a file system to be mounted.')
    return new SmallDisk(folder, holder.pid!)
  }

  /** Stands before a command that is to see the disk. */
  launcher(workingFolder: string): string[] {
    const namespaces = [`--target=${this.holderId}`, '--user', '--mount', '--preserve-credentials']
    return ['nsenter', ...namespaces, `--wd=${workingFolder}`]
  }

  fill(): void {
    try {
      writeFileSync(this.ballast, Buffer.alloc(SIZE_BYTES))
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOSPC') throw error
    }
  }

  free(): void {
    rmSync(this.ballast)
  }

  private get ballast(): string {
    return join(`/proc/${this.holderId}/root`, this.folder, 'ballast')
  }
}
