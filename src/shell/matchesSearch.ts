/**
 * Whether a name contains the text that the user searches for. Phone keyboards add capital letters and outer spaces.
 */
export const matchesSearch = (name: string, searchText: string): boolean =>
  name.toLowerCase().includes(searchText.trim().toLowerCase());
