/** What the browser offers a script on its audio thread, and no library of types describes. */
declare class AudioWorkletProcessor {
  readonly port: MessagePort
}
declare function registerProcessor(name: string, processor: new () => AudioWorkletProcessor): void

/** Hands the microphone's samples to the page, block by block. */
class PcmCaptureProcessor extends AudioWorkletProcessor {
  process([input]: readonly (readonly Float32Array[])[]): boolean {
    const samples = input?.[0]
    // The browser writes the next block into the same memory.
    if (samples?.length) this.port.postMessage(samples.slice())
    return true
  }
}

registerProcessor('ks-pcm-capture', PcmCaptureProcessor)
