/** Submits what the form of a model function gives as a task. */
import { ref } from 'vue'
import { translate, type TextKey } from '../lang'
import { Dialog } from '../lib/dialog'
import { TaskService, type NewTask } from '../task/service'
import { TaskCheck } from './taskCheck'

interface Submission {
  /** Answers nothing after it has told the user what is missing. */
  read: () => Promise<NewTask | undefined>
  /** The user reads it when the task is on its way. */
  done: TextKey
  submitted: (task: NewTask) => void
}

export function useSubmit({ read, done, submitted }: Submission) {
  const submitting = ref(false)

  /** Answers the task's id, or nothing when something is in the way or a click before this one is still at work. */
  async function submit() {
    if (submitting.value) return
    submitting.value = true
    try {
      const task = await read()
      if (!task || !(await TaskCheck.checkForTask(task))) return
      const id = await TaskService.submit(task)
      Dialog.tipSuccess(translate(done))
      submitted(task)
      return id
    } finally {
      submitting.value = false
    }
  }

  const click = () => submit().catch(Dialog.tipError)

  return { submitting, submit, click }
}
