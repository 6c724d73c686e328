import { compareNames } from './texts.ts';

/** States, provinces and territories of the three countries a truck is driven in. */

type Table = Readonly<Record<string, string>>;

const usStates: Table = {
  AA: 'Armed Forces Americas',
  AL: 'Alabama',
  AK: 'Alaska',
  AP: 'Armed Forces Pacific',
  AZ: 'Arizona',
  AR: 'Arkansas',
  CA: 'California',
  CO: 'Colorado',
  CT: 'Connecticut',
  DE: 'Delaware',
  DC: 'District of Columbia',
  FL: 'Florida',
  GA: 'Georgia',
  GU: 'Guam',
  HI: 'Hawaii',
  ID: 'Idaho',
  IL: 'Illinois',
  IN: 'Indiana',
  IA: 'Iowa',
  KS: 'Kansas',
  KY: 'Kentucky',
  LA: 'Louisiana',
  ME: 'Maine',
  MH: 'Marshall Islands',
  MD: 'Maryland',
  MA: 'Massachusetts',
  MI: 'Michigan',
  MN: 'Minnesota',
  MS: 'Mississippi',
  MO: 'Missouri',
  MT: 'Montana',
  NE: 'Nebraska',
  NV: 'Nevada',
  NH: 'New Hampshire',
  NJ: 'New Jersey',
  NM: 'New Mexico',
  NY: 'New York',
  NC: 'North Carolina',
  ND: 'North Dakota',
  MP: 'Northern Mariana Islands',
  OH: 'Ohio',
  OK: 'Oklahoma',
  OR: 'Oregon',
  PA: 'Pennsylvania',
  PW: 'Palau',
  PR: 'Puerto Rico',
  RI: 'Rhode Island',
  SC: 'South Carolina',
  SD: 'South Dakota',
  TN: 'Tennessee',
  TX: 'Texas',
  UT: 'Utah',
  VT: 'Vermont',
  VI: 'United States Virgin Islands',
  VA: 'Virginia',
  WA: 'Washington',
  WV: 'West Virginia',
  WI: 'Wisconsin',
  WY: 'Wyoming',
};

const canadianProvinces: Table = {
  AB: 'Alberta',
  BC: 'British Columbia',
  MB: 'Manitoba',
  NB: 'New Brunswick',
  NL: 'Newfoundland and Labrador',
  NS: 'Nova Scotia',
  NT: 'Northwest Territories',
  NU: 'Nunavut',
  ON: 'Ontario',
  PE: 'Prince Edward Island',
  QE: 'Quebec',
  SK: 'Saskatchewan',
  YT: 'Yukon',
};

const mexicanStates: Table = {
  AG: 'Aguascalientes',
  BN: 'Baja California Norte',
  BS: 'Baja California Sur',
  CH: 'Coahuila',
  CI: 'Chihuahua',
  CL: 'Colima',
  CP: 'Campeche',
  CS: 'Chiapas',
  DF: 'District Federal',
  DG: 'Durango',
  GE: 'Guerrero',
  GJ: 'Guanajuato',
  HD: 'Hidalgo',
  JA: 'Jalisco',
  MC: 'Michoacan',
  MR: 'Morelos',
  MX: 'Mexico',
  NA: 'NAYARIT',
  OA: 'Oaxaca',
  PU: 'Puebla',
  QE: 'Queretaro',
  QI: 'Quintana Roo',
  SI: 'Sinaloa',
  SL: 'San Luis Potosi',
  SO: 'Sonora',
  TA: 'Tamaulipas',
  TB: 'Tabasco',
  TL: 'Tlaxcala',
  VC: 'Veracruz',
  YU: 'Yucatan',
  ZA: 'Zacatecas',
};

// A meeting corner counts, and so do Alaska with Washington and Hawaii with California.
const neighbours: Table = {
  AK: 'WA',
  AL: 'FL GA MS TN',
  AR: 'LA MO MS OK TN TX',
  AZ: 'CA CO NM NV UT',
  CA: 'AZ HI NV OR',
  CO: 'AZ KS NE NM OK UT WY',
  CT: 'MA NY RI',
  DC: 'MD VA',
  DE: 'MD NJ PA',
  FL: 'AL GA',
  GA: 'AL FL NC SC TN',
  HI: 'CA',
  IA: 'IL MN MO NE SD WI',
  ID: 'MT NV OR UT WA WY',
  IL: 'IA IN KY MO WI',
  IN: 'IL KY MI OH',
  KS: 'CO MO NE OK',
  KY: 'IL IN MO OH TN VA WV',
  LA: 'AR MS TX',
  MA: 'CT NH NY RI VT',
  MD: 'DC DE PA VA WV',
  ME: 'NH',
  MI: 'IN OH WI',
  MN: 'IA ND SD WI',
  MO: 'AR IA IL KS KY NE OK TN',
  MS: 'AL AR LA TN',
  MT: 'ID ND SD WY',
  NC: 'GA SC TN VA',
  ND: 'MN MT SD',
  NE: 'CO IA KS MO SD WY',
  NH: 'MA ME VT',
  NJ: 'DE NY PA',
  NM: 'AZ CO OK TX UT',
  NV: 'AZ CA ID OR UT',
  NY: 'CT MA NJ PA VT',
  OH: 'IN KY MI PA WV',
  OK: 'AR CO KS MO NM TX',
  OR: 'CA ID NV WA',
  PA: 'DE MD NJ NY OH WV',
  RI: 'CT MA',
  SC: 'GA NC',
  SD: 'IA MN MT ND NE WY',
  TN: 'AL AR GA KY MO MS NC VA',
  TX: 'AR LA NM OK',
  UT: 'AZ CO ID NM NV WY',
  VA: 'DC KY MD NC TN WV',
  VT: 'MA NH NY',
  WA: 'AK ID OR',
  WI: 'IA IL MI MN',
  WV: 'KY MD OH PA VA',
  WY: 'CO ID MT NE SD UT',
};

const countries: Table = { US: 'United States', CA: 'Canada', MX: 'Mexico' };

const us = new Map(Object.entries(usStates));
const canada = new Map(Object.entries(canadianProvinces));
const mexico = new Map(Object.entries(mexicanStates));
const neighboursOf = new Map(Object.entries(neighbours));

const nameForCode = (code: string): string => us.get(code) ?? canada.get(code) ?? mexico.get(code) ?? code;
const byName = (a: string, b: string) => compareNames(nameForCode(a), nameForCode(b));

/** The maps are from code to name; each call gives the caller a map of its own. */
export const RegionTables = {
  usStates: () => new Map(us),
  canadianProvinces: () => new Map(canada),
  mexicanStates: () => new Map(mexico),
  countries: () => new Map(Object.entries(countries)),

  /** The states that border on a US state; null for any other region. */
  neighbours: (code: string | null): string[] | null =>
    neighboursOf
      .get(code ?? '')
      ?.split(' ')
      .sort(byName) ?? null,

  /** "QE" is Quebec and Queretaro, and counts as Mexican here. */
  countryOfRegion(code: string | null): 'US' | 'MX' | 'CA' | null {
    if (code === null) return null;
    if (us.has(code)) return 'US';
    if (mexico.has(code)) return 'MX';
    return canada.has(code) ? 'CA' : null;
  },

  /** The country of a state that was chosen by its name: "QE" was chosen as Quebec. */
  countryOfState: (code: string | null): 'US' | 'MX' | 'CA' | null =>
    canada.has(code ?? '') ? 'CA' : RegionTables.countryOfRegion(code),

  codeForName(name: string | null): string | null {
    for (const table of [us, canada, mexico]) {
      for (const [code, regionName] of table) if (regionName === name) return code;
    }
    return null;
  },

  /** What a state box shows: the region's name, or the code itself when no table has it. "QE" is Quebec. */
  nameForCode,
  /** Sorts codes as the driver reads them. */
  byName,
};
