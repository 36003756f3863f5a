import { createApp } from 'vue'
import './fonts.css'
import './tokens.css'

createApp({ template: '' }).mount('#app')
