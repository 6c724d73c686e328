const categories = [
  'Taxes',
  'Fuel',
  'Maintenance',
  'Meals',
  'Lodging',
  'Entertainment',
  'Fine',
  'Insurance',
  'Permits',
  'Licenses',
];

/** What an expense may be for. These are suggestions: any other text will do. */
export const ExpenseCategoriesManager = {
  getCategories(typed: string): readonly string[] {
    return categories.filter((category) => category.toLowerCase().includes(typed.toLowerCase()));
  },
};
