/** What the legal documents are made of. They are in Chinese only, whatever the language of the app. */
export type Block =
  | [kind: 'date' | 'heading' | 'text' | 'bullet' | 'contact' | 'line', text: string]
  | [kind: 'item', label: string, body: string]
  | [kind: 'gap', text: ''];
