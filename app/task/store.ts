/** The one task queue of the main window's page. */
import { defineStore } from 'pinia'
import { createTaskQueue } from './queue'

export const useTaskStore = defineStore('task', createTaskQueue)
