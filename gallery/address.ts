/** What is shown, kept in the page's address: `#WaveBar?dutyCycle=25` is one form, `#WaveBar/all` is each of them. */
import { useSyncExternalStore } from 'react';

import type { ExhibitOptions, Exhibit } from './exhibit';

export type ChosenOptions = Record<string, ExhibitOptions[string][number]>;

export interface Variant {
  /** The options that differ from their default. */
  changedOptions: ChosenOptions;
  chosenOptions: ChosenOptions;
}

const createVariant = ({ options }: Exhibit, changedOptions: ChosenOptions): Variant => ({
  changedOptions,
  chosenOptions: {
    ...Object.fromEntries(Object.entries(options).map(([option, [first]]) => [option, first])),
    ...changedOptions,
  },
});

/** The defaults, then each other choice by itself. */
export const listVariants = (exhibit: Exhibit): Variant[] => [
  createVariant(exhibit, {}),
  ...Object.entries(exhibit.options).flatMap(([option, [, ...others]]) =>
    others.map(choice => createVariant(exhibit, { [option]: choice })),
  ),
];

export const exhibitAddress = ({ name }: Exhibit, changedOptions: ChosenOptions = {}): string => {
  const query = new URLSearchParams(Object.entries(changedOptions).map(([option, choice]) => [option, String(choice)]));
  return `#${encodeURIComponent(name)}${query.size ? `?${query}` : ''}`;
};
export const allVariantsAddress = (exhibit: Exhibit): string => `${exhibitAddress(exhibit)}/all`;

/** An address that names nothing, or nothing that still exists, shows the first exhibit or the default. */
export function parseAddress(address: string, exhibits: readonly Exhibit[]) {
  const [, name = '', allSuffix, query] = /^#?([^/?]*)(\/all)?\??(.*)/.exec(address)!;
  const exhibit = exhibits.find(one => one.name === decodeURIComponent(name)) ?? exhibits[0]!;
  const changedOptions: ChosenOptions = {};
  for (const [option, choiceText] of new URLSearchParams(query)) {
    const choices = exhibit.options[option] ?? [];
    const choiceIndex = choices.findIndex(choice => String(choice) === choiceText);
    if (choiceIndex > 0) changedOptions[option] = choices[choiceIndex];
  }
  return { exhibit, showsAll: allSuffix !== undefined, variant: createVariant(exhibit, changedOptions) };
}

const subscribeToAddress = (listener: () => void) => {
  window.addEventListener('hashchange', listener);
  return () => window.removeEventListener('hashchange', listener);
};
export const useAddress = () => useSyncExternalStore(subscribeToAddress, () => window.location.hash);

/** Without an entry in the browser's history: "back" belongs to the open dialog, as in the app. */
export const goTo = (address: string): void => {
  window.history.replaceState(null, '', address);
  window.dispatchEvent(new Event('hashchange'));
};
