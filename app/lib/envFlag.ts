/** Set by a build for developers: `VITE_ENV_FLAG=1 npm run build`. Its pages show and allow a little more. */
export const envFlag = !!import.meta.env.VITE_ENV_FLAG
