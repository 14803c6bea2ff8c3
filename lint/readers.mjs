/** A cast does not make a text of what a device said: drawn as one, an object takes the screen down. */

const isPrimitiveType = type =>
  ['TSStringKeyword', 'TSNumberKeyword'].includes(type.type) ||
  (type.type === 'TSArrayType' && isPrimitiveType(type.elementType)) ||
  (type.type === 'TSUnionType' && type.types.some(isPrimitiveType));

/** `undefined as string | undefined` only says what a field may hold later. */
const isInitialValue = value =>
  ['Literal', 'ArrayExpression', 'UnaryExpression'].includes(value.type) || ['undefined', 'NaN'].includes(value.name);

export const readers = {
  create: context => ({
    TSAsExpression({ expression, typeAnnotation }) {
      if (isPrimitiveType(typeAnnotation) && !isInitialValue(expression))
        context.report({
          node: typeAnnotation,
          message:
            'Read it with textOf, numberOf or itemAt: a cast checks nothing. State of our own gets a declared type.',
        });
    },
  }),
};
