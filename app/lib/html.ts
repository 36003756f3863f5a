/**
 * Lets through of outside HTML (packages, servers, the cloud) only the tags and attributes that a description needs:
 * the page that shows it may run programs.
 */
import DOMPurify from 'dompurify'

const tags =
  'a b blockquote br code del div em h1 h2 h3 h4 h5 h6 hr i img li ol p pre s small span strong sub sup table tbody ' +
  'td th thead tr u ul'
const attributes = 'alt colspan height href rowspan src title width'

export const safeHtml = (html: string) =>
  DOMPurify.sanitize(html, {
    ALLOWED_TAGS: tags.split(' '),
    ALLOWED_ATTR: attributes.split(' '),
    ALLOW_ARIA_ATTR: false,
    ALLOW_DATA_ATTR: false,
    // Whole addresses only: a relative one would lead to a file, or on Windows to another machine.
    ALLOWED_URI_REGEXP: /^(https?|mailto):/i,
    ADD_URI_SAFE_ATTR: ['colspan', 'height', 'rowspan', 'width'],
  })
