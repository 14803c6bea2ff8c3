/** What is shown, kept in the page's address: `#WaveBar?dutyCycle=25` is one form, `#WaveBar/all` is each of them. */
import { useSyncExternalStore } from 'react';

import type { Choices, Exhibit } from './exhibit';

export type Chosen = Record<string, Choices[string][number]>;

export interface Form {
  /** The options that differ from their default. */
  other: Chosen;
  chosen: Chosen;
}

const formOf = ({ options }: Exhibit, other: Chosen): Form => ({
  other,
  chosen: { ...Object.fromEntries(Object.entries(options).map(([option, [first]]) => [option, first])), ...other },
});

/** The defaults, then each other choice by itself. */
export const formsOf = (exhibit: Exhibit): Form[] => [
  formOf(exhibit, {}),
  ...Object.entries(exhibit.options).flatMap(([option, [, ...others]]) =>
    others.map(choice => formOf(exhibit, { [option]: choice })),
  ),
];

export const addressOf = ({ name }: Exhibit, other: Chosen = {}): string => {
  const query = new URLSearchParams(Object.entries(other).map(([option, choice]) => [option, String(choice)]));
  return `#${encodeURIComponent(name)}${query.size ? `?${query}` : ''}`;
};
export const addressOfAll = (exhibit: Exhibit): string => `${addressOf(exhibit)}/all`;

/** An address that names nothing, or nothing that still exists, shows the first exhibit or the default. */
export function read(address: string, exhibits: readonly Exhibit[]) {
  const [, name = '', all, query] = /^#?([^/?]*)(\/all)?\??(.*)/.exec(address)!;
  const exhibit = exhibits.find(one => one.name === decodeURIComponent(name)) ?? exhibits[0]!;
  const other: Chosen = {};
  for (const [option, text] of new URLSearchParams(query)) {
    const choices = exhibit.options[option] ?? [];
    const at = choices.findIndex(choice => String(choice) === text);
    if (at > 0) other[option] = choices[at];
  }
  return { exhibit, all: all !== undefined, form: formOf(exhibit, other) };
}

const listen = (tell: () => void) => {
  window.addEventListener('hashchange', tell);
  return () => window.removeEventListener('hashchange', tell);
};
export const useAddress = () => useSyncExternalStore(listen, () => window.location.hash);

/** Without an entry in the browser's history: "back" belongs to the open dialog, as in the app. */
export const goTo = (address: string): void => {
  window.history.replaceState(null, '', address);
  window.dispatchEvent(new Event('hashchange'));
};
