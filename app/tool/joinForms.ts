import { defineComponent, h, type Component } from 'vue'
import type { ParamForm, ParamValues } from './defineTool'

/** A form that is made of others, one below the other. It gives what each of them gives, under its name. */
export const joinForms = (forms: Record<string, Component>) =>
  defineComponent({
    setup(_, { expose }) {
      const shown: Record<string, ParamForm> = {}
      expose({
        async getValue() {
          const values: ParamValues = {}
          for (const name of Object.keys(forms)) {
            const value = await shown[name].getValue()
            if (!value) return
            values[name] = value
          }
          return values
        },
        async setValue(values) {
          for (const name of Object.keys(forms)) if (values[name]) await shown[name].setValue(values[name])
        },
      } satisfies ParamForm)
      return () => Object.entries(forms).map(([name, form]) => h(form, { key: name, ref: keep(name) }))

      function keep(name: string) {
        return (form: any) => void (form && (shown[name] = form))
      }
    },
  })
