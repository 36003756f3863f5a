/** The nodes in which a model makes a picture or a film from a prompt. */
import type { TextKey } from '../lang'
import type { Runner } from '../task/defineRunner'
import { describeModel } from './describe'
import { defineFunctionNode } from './functionNode'

interface GenerationNode {
  runner: Runner
  /** The model's function, under whose name the node keeps the chosen server. */
  functionName: string
  title: TextKey
  description: TextKey
  icon: string
  settingsTitle: TextKey
  makes: 'Image' | 'Video'
  /** Where the task wants the picture that it works from. */
  picture?: 'image' | 'images'
}

export function defineGenerationNode({ functionName, makes, picture, ...node }: GenerationNode) {
  const pictureField = {
    ask: picture!,
    accept: ['png', 'jpg', 'jpeg'],
    read: (file: string | string[]) => (picture === 'image' ? file : [file].flat().filter(Boolean)),
  }
  return defineFunctionNode<Record<string, any>>({
    ...node,
    inputs: {
      ...(picture && { Image: pictureField }),
      Prompt: { ask: 'prompt', type: picture ? 'text' : 'textarea' },
    },
    settings: { [functionName]: undefined },
    required: {
      ...(picture && { [picture]: 'app.imageLabel' }),
      prompt: 'app.promptText',
      [functionName]: 'app.imageGenerateService',
    },
    missing: 'workflow.paramErrorMissing',
    outputs: {
      [makes]: { from: makes.toLowerCase(), accept: makes === 'Image' ? ['png', 'jpg'] : ['mp4', 'mov', 'webm'] },
    },
    describe: data => describeModel(data[functionName]),
  })
}
