/** Every kind of task that the application can run: all tools, and what has a page or a table of its own. */
import { soundGenerate } from '../voice/soundGenerate'
import { videoGen } from '../avatar/videoGen'
import { videoGenFlow } from '../avatar/videoGenFlow'
import type { TaskKind } from '../task/runtime'
import { allAppList } from '../tool/catalogue'
import { workflowRun } from '../workflow/run'

export const kinds: TaskKind[] = [
  soundGenerate,
  videoGen,
  videoGenFlow,
  workflowRun,
  ...allAppList.map(({ runner }) => runner),
]
