import { reactive } from 'vue'

/** What the user has set in the editor of subtitles. The next one has it, too, until the window closes. */
export const editorChoices = reactive({ wordsPerMinute: 250, found: '', replacement: '' })
