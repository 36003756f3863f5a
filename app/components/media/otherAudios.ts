/** One sound at a time. */
export function pauseOtherAudios(playing: EventTarget | null) {
  for (const audio of document.querySelectorAll('audio')) if (audio !== playing) audio.pause()
}
