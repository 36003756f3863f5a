/** Only one sound is heard at a time: this one. */
export function pauseOtherAudios(playing: EventTarget | null) {
  for (const audio of document.querySelectorAll('audio')) if (audio !== playing) audio.pause()
}
