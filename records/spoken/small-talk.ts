/**
 * Words in which people wrap a question. Of them alone hardly a medium has its name; the few that have are found where
 * a name is expected.
 */
export const smallTalk = [
  // German
  `oder, und, so, was, wann, wo, wer, wem, wie, wieviel, wieviele, viele, viel, für, welche, welchem, welchen, welcher, welches, steht,
  stehen, ist, sind, war, liegt, liegen, rumliegen, habe, hab, haben, hast, hat, besitze, besitzen, besitzt, ich, du, wir, sie, uns, man,
  gibt, gibts, es, da, dabei, drin, drauf, darauf, dran, etwas, irgendwas, irgendetwas, irgendein, irgendeine, irgendwo, irgendwelche,
  von, vom, aus, zu, zum, zur, mit, bei, mein, meine, meinem, meinen, meiner, unser, unsere, unseren, dein, deine, dieser, diese,
  dieses, einem, einer, hätte, möchte, will, wollte, würde, soll, gern, gerne, kann, kannst, könntest, könnte, zeigen, zeig, zeige,
  suchen, hören, anhören, sehen, anschauen, lesen, singt, sang, spielt, gemacht, gesungen, erschienen, rausgekommen, herausgekommen,
  schon, auch, nur, überhaupt, vielleicht, hier, zu Hause, Lieder, Songs, Stück, Stücke, Musik, Medien, Scheibe, Scheiben, Filme,
  Regal, Schrank, Sammlung, Jahr, Jahre, Jahren`,
  // English
  `so, or, and, of, what, when, which, where, who, whose, how, many, much, is, are, was, were, do, does, did, i, you, we, it,
  m, d, ve, re, ll, have, has, had, got, own, put, keep, there, here, s, by, from, with, at, for, out, my, our, your, these, those,
  any, anything, some, something, everything, somewhere, anywhere, can, could, will, would, should, want, like, to, show, see,
  hear, listen, watch, read, play, find, get, give, sings, sang, sung, plays, made, came, come, released, already, still, maybe, just,
  songs, albums, music, movie, movies, film, films, tape, tapes, collection, year, years`,
  // Dutch
  `en, of, wat, wanneer, welke, welk, waar, wie, hoe, hoeveel, voor, soort, staat, staan, is, zijn, was, ligt, liggen, heb, hebben, hebt,
  heeft, bezit, bezitten, ik, je, jij, we, wij, men, er, een, van, uit, door, met, bij, mijn, onze, ons, deze, die, dat, dit, iets,
  ergens, laat, laten, zien, toon, tonen, kun, kunt, kan, zou, wil, willen, graag, zoeken, horen, luisteren, naar, kijken, lezen,
  zingt, zong, speelt, gemaakt, uitgekomen, verschenen, al, nog, misschien, hier, huis, kast, nummers, liedjes, muziek, platen,
  films, collectie, jaar`,
  // French
  `et, ou, que, quand, quoi, quel, quelle, quels, quelles, qui, combien, comme, comment, genre, où, est, sont, était, se, trouve, trouvent,
  trouver, qu, y, t, il, elle, ils, j, ai, je, tu, as, on, a, nous, avons, vous, avez, ce, c, cette, ces, quelque, quelques, chose, part,
  par, de, du, des, d, avec, pour, chez, mon, ma, mes, notre, nos, tout, tous, toute, toutes, possède, possédons, pourrais, pouvez, peux,
  peut, montre, montrer, montrez, voudrais, veux, aimerais, écouter, entendre, voir, regarder, lire, chercher, chante, chantait, joue,
  fait, sorti, sortis, déjà, encore, aussi, ici, étagère, disques, albums, chansons, morceaux, musiques, films, collection, année,
  années`,
  // Spanish
  `y, e, o, u, que, qué, cuándo, cuál, cuáles, cuánto, cuántos, cuántas, quién, cómo, tipo, dónde, es, son, era, está, están, hay, tengo,
  tenemos, tienes, tiene, guardo, yo, se, lo, le, mi, mis, nuestro, nuestros, tu, tus, ese, esa, estos, algo, alguno, alguna, algún,
  algunos, cosa, de, del, por, con, para, todo, toda, todos, todas, podrías, puedes, puede, podría, mostrar, mostrarme, muestra,
  enseña, enséñame, enseñarme, quiero, quisiera, gustaría, escuchar, oír, ver, leer, buscar, canta, cantaba, toca, hizo, salió,
  salieron, ya, también, aquí, casa, música, canciones, discos, álbumes, película, películas, colección, años`,
  // Portuguese
  `e, ou, que, quando, quais, qual, quanto, quantos, quantas, quem, como, tipo, onde, é, são, era, está, estão, há, tenho, temos, tens, tem,
  guardo, eu, se, meu, minha, meus, minhas, nosso, nossos, esse, essa, algo, algum, alguma, alguns, coisa, do, da, dos, das, com,
  para, por, tudo, todo, todos, todas, podes, pode, podias, poderia, mostrar, mostra, mostre, procurar, quero, queria, gostava,
  gostaria, ouvir, ver, ler, canta, cantava, toca, fez, saiu, saíram, já, também, aqui, casa, música, músicas, canções, discos,
  álbuns, filme, filmes, coleção, anos`,
  // Russian
  `и, или, что, когда, чего, кто, чей, чья, я, мы, где, сколько, какие, какой, какая, какое, каком, каких, стоит, стоят, лежит, лежат,
  находится, есть, был, была, ли, у, меня, нас, тебя, вас, мои, мой, моя, моё, наши, этот, эта, от, из, с, со, для, все, всё, нибудь,
  то, либо, не, ты, вы, бы, мог, могла, можешь, можно, показать, покажи, покажите, найти, найди, поищи, хочу, хотел, хотела,
  послушать, посмотреть, почитать, включи, поёт, пел, пела, играет, вышло, вышли, вышел, уже, ещё, там, здесь, дома, песни, песен,
  музыка, музыку, альбомы, альбоме, альбомов, диски, диске, дисков, фильм, фильмы, коллекции, год, года, годов`,
  // Greek
  `και, ή, τι, πότε, πού, ποια, ποιο, ποιες, ποιοι, ποιος, ποιον, ποιους, πόσα, πόσες, πόσους, πόσο, είναι, ήταν, βρίσκεται, βρίσκονται,
  υπάρχει, υπάρχουν, έχω, έχουμε, έχεις, έχει, εγώ, ένα, έναν, μια, κάτι, κάποιο, κάποια, κάποιον, τίποτα, κάπου, από, με, για, του,
  της, των, τους, τις, οι, μας, μου, σου, όλα, όλους, όλες, μπορείς, μπορώ, να, θα, δείξε, δείξεις, βρες, βρεις, θέλω, ήθελα, ακούσω,
  δω, διαβάσω, τραγουδάει, τραγουδά, παίζει, βγήκε, βγήκαν, ήδη, εδώ, σπίτι, τραγούδια, μουσική, δίσκοι, δίσκους, δίσκων, ταινία,
  ταινίες, συλλογή, έτος`,
].join(",");
