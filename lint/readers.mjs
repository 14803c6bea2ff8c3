/** A cast does not make a text of what a device said: drawn as one, an object takes the screen down. */

const isPlain = type =>
  ['TSStringKeyword', 'TSNumberKeyword'].includes(type.type) ||
  (type.type === 'TSArrayType' && isPlain(type.elementType)) ||
  (type.type === 'TSUnionType' && type.types.some(isPlain));

/** `undefined as string | undefined` only says what a field may hold later. */
const isStartValue = value =>
  ['Literal', 'ArrayExpression', 'UnaryExpression'].includes(value.type) || ['undefined', 'NaN'].includes(value.name);

export const readers = {
  create: context => ({
    TSAsExpression({ expression, typeAnnotation }) {
      if (isPlain(typeAnnotation) && !isStartValue(expression))
        context.report({
          node: typeAnnotation,
          message: 'Read it with textOf, numberOf or at: a cast checks nothing. State of our own gets a declared type.',
        });
    },
  }),
};
