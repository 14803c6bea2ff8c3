/** A heading, paragraph or other part of a legal document. The documents exist in Chinese only. */
export type LegalBlock =
  | [kind: 'date' | 'heading' | 'text' | 'bullet' | 'contact' | 'line', text: string]
  | [kind: 'item', label: string, body: string]
  | [kind: 'gap', text: ''];
