/** For pages of others: decoded sound, to be read, cut and written. */
export const audioBufferUtil = {
  /** 12.8 s of silence. */
  audioBufferEmpty: () => new AudioBuffer({ length: 102_400, numberOfChannels: 2, sampleRate: 8000 }),

  /** Takes the nearest earlier sample for each. More channels than there are repeat them. */
  audioBufferConvert(buffer: AudioBuffer, sampleRate: number, numberOfChannels = buffer.numberOfChannels) {
    // Source samples for each new one: 16,000 to 8000 gives 2, which skips every second sample;
    // 8000 to 16,000 gives 0.5, which uses each twice.
    const step = buffer.sampleRate / sampleRate
    // Rounded down, so that `at * step` stays inside the source: 5 samples with a step of 2 become
    // 2.
    const converted = new AudioBuffer({ length: Math.floor(buffer.length / step), numberOfChannels, sampleRate })
    for (let channel = 0; channel < numberOfChannels; channel++) {
      // The remainder wraps round, so a second channel of a mono sound reads channel 0 again. With
      // fewer channels than the source has, the later ones are dropped, not mixed in.
      const source = buffer.getChannelData(channel % buffer.numberOfChannels)
      converted.getChannelData(channel).forEach((_, at, samples) => (samples[at] = source[Math.floor(at * step)]))
    }
    return converted
  },

  async fileToAudioBuffer(file: Blob) {
    const context = new AudioContext()
    try {
      // The `await` keeps `finally` from closing the context before the decoding has ended.
      // Decoding also resamples to the rate of the context, whatever rate the file has.
      return await context.decodeAudioData(await file.arrayBuffer())
    } finally {
      void context.close()
    }
  },

  async parseAudioFile(file: Blob) {
    const { duration, sampleRate, numberOfChannels } = await audioBufferUtil.fileToAudioBuffer(file)
    return { duration, sampleRate, numberOfChannels }
  },

  audioBufferDuration: (buffer: AudioBuffer) => buffer.length / buffer.sampleRate,

  /** The part between two times in seconds. */
  audioBufferCut(buffer: AudioBuffer, startSeconds: number, endSeconds: number) {
    const { numberOfChannels, sampleRate } = buffer
    const start = Math.floor(startSeconds * sampleRate)
    // Both ends are rounded down to a sample before they are subtracted, so a cut that ends at a
    // time and one that begins there meet without gap or overlap. Where the end lies behind the
    // sound, the rest of the part stays silent.
    const length = Math.floor(endSeconds * sampleRate) - start
    const part = new AudioBuffer({ numberOfChannels, sampleRate, length })
    for (let channel = 0; channel < numberOfChannels; channel++)
      part.copyToChannel(buffer.getChannelData(channel).subarray(start, start + length), channel)
    return part
  },

  /** A WAV file of 16-bit samples. */
  audioBufferToWav(buffer: AudioBuffer): ArrayBuffer {
    const { length, numberOfChannels, sampleRate } = buffer
    const frame = numberOfChannels * 2
    const wav = new DataView(new ArrayBuffer(44 + length * frame))
    const text = (at: number, word: string) =>
      [...word].forEach((letter, i) => wav.setUint8(at + i, letter.charCodeAt(0)))

    text(0, 'RIFF')
    // The size counts what follows this field: the 44 bytes of the header less the first 8, and
    // the samples.
    wav.setUint32(4, 36 + length * frame, true)
    // The space at the end belongs to the name of the chunk, which has four letters.
    text(8, 'WAVEfmt ')
    wav.setUint32(16, 16, true)
    wav.setUint16(20, 1, true)
    wav.setUint16(22, numberOfChannels, true)
    wav.setUint32(24, sampleRate, true)
    wav.setUint32(28, sampleRate * frame, true)
    wav.setUint16(32, frame, true)
    wav.setUint16(34, 16, true)
    text(36, 'data')
    wav.setUint32(40, length * frame, true)

    for (let channel = 0; channel < numberOfChannels; channel++) {
      // Channels are interleaved: each starts 2 bytes after the one before and moves on by a whole
      // frame, so stereo is written as left, right, left, right.
      let at = 44 + channel * 2
      for (const sample of buffer.getChannelData(channel)) {
        // Decoded sound may exceed 1, and `setInt16` would wrap such a value round: 1.5 would
        // become a negative number.
        const value = Math.max(-1, Math.min(1, sample))
        // 16 bits reach from -32768 to 32767, so each sign has its own factor.
        wav.setInt16(at, Math.round(value * (value < 0 ? 32768 : 32767)), true)
        at += frame
      }
    }
    return wav.buffer
  },

  audioBufferToWavBlob: (buffer: AudioBuffer) =>
    new Blob([audioBufferUtil.audioBufferToWav(buffer)], { type: 'audio/wav' }),
}
