/*
 * Lets pages read and change the graphics acceleration setting, with `null` as the answer to a
 * refused sender.
 */
import { IPC_CHANNELS } from '#packages/core/desktop/channels.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import type { GpuAcceleration } from '#src/main/GpuAcceleration.ts'
import type { IpcGate } from './IpcGate.ts'

export function registerGpuHandlers(gate: IpcGate, gpu: GpuAcceleration): void {
  const refuse = () => null
  gate.handle(IPC_CHANNELS.GPU_ACCELERATION_GET, refuse, () => gpu.getGpuAccelerationState())
  // Anything but a record whose `enabled` is exactly `true` switches acceleration off, the text
  // `'true'` included.
  gate.handle(IPC_CHANNELS.GPU_ACCELERATION_SET, refuse, (_from, choice) =>
    gpu.setGpuAccelerationEnabled(isRecord(choice) && choice['enabled'] === true),
  )
}
